#pragma once

#include "framework/sources/QMAudioSource.h"

class QMSoundSelection;

/// A source that can change a track: a transformer of what lies there, or a generator of something new.
/// Before it changes a range, or plays a preview of that, it is asked and told the following, in this order.
class QMEffectSource : public QMAudioSource {
public:
    /// Returns whether it makes its own sound, as long as it likes, and has nothing to read.
    virtual bool generates() const { return false; }
    /// Returns whether its first frame is the last one that it reads.
    virtual bool reverses() const { return false; }
    /// Returns how many frames it wants to read on both sides of the range, too, at that rate. It gets those
    /// that the clip has.
    virtual int64_t context(double /*rate*/) const { return 0; }
    /// Returns how many frames it makes of so many.
    virtual int64_t lengthOf(int64_t frames) const { return frames; }

    /// Sets the source of the sound that it changes.
    virtual void readFrom(const std::shared_ptr<QMAudioSource> &) {}
    /// Tells which frames of the track's sound these are.
    virtual void setSelection(const QMSoundSelection &) {}
    /// Tells how many of them, at the beginning and at the end, lie around the range: as context, or to fade
    /// over.
    virtual void setMargins(int64_t /*before*/, int64_t /*after*/) {}

    /// Returns one more that does the same, if jumpTo() can send it to any frame of its range: with its
    /// context behind it, it goes on as if it had come there by itself. So a long range is worked on in
    /// parts, side by side. Returns null if it has to hear everything in its order.
    virtual std::shared_ptr<QMEffectSource> another() const { return nullptr; }

    /// The user's name for what this does: it names the task and the undo step.
    QString effectName() const { return _effectName; }
    void setEffectName(const QString &name) { _effectName = name; }

private:
    QString _effectName;
};
