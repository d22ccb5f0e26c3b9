#pragma once

#include "framework/services/QMProcessing.h"
#include "platform/audio/AudioBuffers.h"
#include "platform/base/Result.h"

#include <memory>
#include <optional>

/// The base of all sources of audio. Audio is always pulled: the last source of a chain is asked for frames,
/// each source asks the one before it, changes the samples, and returns them.
///
/// Call start() before the first pull and stop() after the last one. A source can be started again, and then
/// begins at its start, or where jumpTo() has moved it. Only one thread may pull at a time.
class QMAudioSource : public std::enable_shared_from_this<QMAudioSource> {
public:
    virtual ~QMAudioSource() = default;

    /// Returns the format of the frames.
    virtual platform::StreamDescription format() const = 0;
    virtual bool handlesFormat(const platform::StreamDescription &format) const;
    /// Returns true if the source delivers frames in this format from now on.
    virtual bool setFormat(const platform::StreamDescription &format);
    virtual platform::StreamDescription closestFormatTo(const platform::StreamDescription &format) const;

    virtual void start() {}
    virtual void stop() {}
    virtual bool isRunning() const { return true; }

    /// Fills the buffers, whose format is format(), with up to frames frames, and sets frames to the number
    /// of frames written. If it returns false, or no frames, there are no more: this is the end, unless
    /// error() or moreToCome() says otherwise.
    virtual bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) = 0;
    /// Returns the reason why the last pull failed, in this source or an earlier one. Check this before
    /// keeping the frames.
    virtual std::optional<platform::Error> error() const { return {}; }
    /// Returns true if there were only no frames at the moment, as with live sound.
    virtual bool moreToCome() const { return false; }
    /// Pulls until the buffers are full or the source ends, and returns the number of frames.
    int64_t retrieveAll(const platform::AudioBuffers &buffers, int64_t frames);

    /// Returns the approximate total number of frames, or 0 if it is unknown.
    virtual int64_t approximateFrames() const { return 0; }
    virtual double approximatePos() const { return 0; } ///< returns a value from 0 to 1
    virtual int64_t currentPos() const { return 0; }
    virtual void jumpTo(int64_t) {}
    /// Returns the best number of frames for a pull, or 0 if any number is fine.
    virtual int64_t suggestedBufferSize() const { return 0; }

    /// Pulls all frames and discards them, for sources that measure.
    platform::Result<> pullToExhaustion(QMProcessing &task);
};
