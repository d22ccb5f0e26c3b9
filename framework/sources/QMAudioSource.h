#pragma once

#include "framework/services/QMProcessing.h"
#include "platform/audio/AudioBuffers.h"
#include "platform/base/Result.h"

#include <memory>
#include <optional>

/// Where audio comes from. All audio moves by being pulled: whoever needs frames asks the last source of a
/// chain, and each source asks the one before it, changes the samples, and hands them on.
///
/// start() comes before the first pull and stop() after the last. A source may be started again, and then
/// begins anew, or where jumpTo() sent it. One thread at a time pulls.
class QMAudioSource : public std::enable_shared_from_this<QMAudioSource> {
public:
    virtual ~QMAudioSource() = default;

    /// How the frames come.
    virtual platform::StreamDescription format() const = 0;
    virtual bool handlesFormat(const platform::StreamDescription &format) const;
    /// Yes: from now on they come like this.
    virtual bool setFormat(const platform::StreamDescription &format);
    virtual platform::StreamDescription closestFormatTo(const platform::StreamDescription &format) const;

    virtual void start() {}
    virtual void stop() {}
    virtual bool isRunning() const { return true; }

    /// Fills the buffers, which match format(), from their beginning with at most that many frames, and
    /// answers how many came in the same place. No, or no frame at all: there is no more, which is the end
    /// unless one of the next two says otherwise.
    virtual bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) = 0;
    /// What made the last pull fail, here or further up the chain. Whoever keeps what was pulled asks.
    virtual std::optional<platform::Error> error() const { return {}; }
    /// Yes: there was only nothing at the moment. Sources of live sound say so.
    virtual bool moreToCome() const { return false; }
    /// Pulls until that many frames came or there are no more, and answers how many came.
    int64_t retrieveAll(const platform::AudioBuffers &buffers, int64_t frames);

    /// Frames in all, as far as can be told; 0 when it can't.
    virtual int64_t approximateFrames() const { return 0; }
    virtual double approximatePos() const { return 0; } ///< 0 to 1
    virtual int64_t currentPos() const { return 0; }
    virtual void jumpTo(int64_t) {}
    /// Frames a pull that suit the source; 0: any.
    virtual int64_t suggestedBufferSize() const { return 0; }

    /// Pulls everything and keeps nothing, for sources that measure.
    platform::Result<> pullToExhaustion(QMProcessing &task);
};
