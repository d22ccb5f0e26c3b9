#pragma once

#include "framework/services/QMProcessing.h"
#include "platform/audio/AudioBuffers.h"
#include "platform/base/Result.h"

#include <memory>
#include <optional>

class QMSoundSelection;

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

    // What an effect is asked, and told, before it changes a range of a track:

    /// It makes its own sound, as long as it likes, and has nothing to read.
    virtual bool generates() const { return false; }
    /// Its first frame is the last one that it reads.
    virtual bool reverses() const { return false; }
    /// So many frames on both sides of the range it wants to read, too, at that rate. It gets those that the
    /// clip has.
    virtual int64_t context(double /*rate*/) const { return 0; }
    /// How many frames it makes of so many.
    virtual int64_t lengthOf(int64_t frames) const { return frames; }
    /// Here it takes what it works on.
    virtual void readFrom(const std::shared_ptr<QMAudioSource> &) {}
    /// These frames of the sound come from there.
    virtual void setSelection(const QMSoundSelection &) {}
    /// So many of them, at the beginning and at the end, lie around the range: as context, or to fade over.
    /// Told last.
    virtual void setMargins(int64_t /*before*/, int64_t /*after*/) {}

    /// One more that does the same, for a source that jumpTo() can send to any frame of its range: with its
    /// context behind it, it goes on as if it had come there by itself. So a long range is worked on in
    /// parts, side by side. Null: it has to hear everything in its order.
    virtual std::shared_ptr<QMAudioSource> another() const { return nullptr; }

    /// The user's name for what this does: it names the task and the undo step.
    QString effectName() const { return _effectName; }
    void setEffectName(const QString &name) { _effectName = name; }

    /// Pulls everything and keeps nothing, for sources that measure.
    platform::Result<> pullToExhaustion(QMProcessing &task);

private:
    QString _effectName;
};
