#pragma once

#include "framework/sources/QMAudioSource.h"

class QMSoundSelection;

/// A source that can change a track: either a transformer of existing sound, or a generator of new sound.
/// Before it changes a range, or plays a preview, the following functions are called in this order.
class QMEffectSource : public QMAudioSource {
public:
    /// Returns whether it creates its own sound, of any length, and reads none.
    virtual bool generates() const { return false; }
    /// Returns whether it reads the sound backwards.
    virtual bool reverses() const { return false; }
    /// Returns how many frames it needs on both sides of the range at that rate. It gets as many of them as
    /// the clip has.
    virtual int64_t context(double /*rate*/) const { return 0; }
    /// Returns how many frames it makes from that many.
    virtual int64_t lengthOf(int64_t frames) const { return frames; }

    /// Sets the source of the sound that it changes.
    virtual void readFrom(const std::shared_ptr<QMAudioSource> &) {}
    /// Tells which frames of the track's sound these are.
    virtual void setSelection(const QMSoundSelection &) {}
    /// Tells how many of them, at the beginning and at the end, lie around the range: as context, or to fade
    /// over.
    virtual void setMargins(int64_t /*before*/, int64_t /*after*/) {}

    /// Returns another source that does the same, if jumpTo() can move it to any frame of its range, and it
    /// then continues after its context as if it had processed everything before. This allows a long range to
    /// be processed in parallel parts. Returns null if the sound has to be processed in order.
    virtual std::shared_ptr<QMEffectSource> another() const { return nullptr; }

    /// The name of the effect for the user, which is also that of its task and its undo step.
    QString effectName() const { return _effectName; }
    void setEffectName(const QString &name) { _effectName = name; }

private:
    QString _effectName;
};
