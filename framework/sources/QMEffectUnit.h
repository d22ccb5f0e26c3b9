#pragma once

#include "platform/audio/AudioBuffers.h"
#include "platform/base/KeyedArchive.h"

#include <memory>
#include <optional>

/// An effect in the rack of a track, with its settings. The object in the rack holds what the user sets and
/// documents store; a QMEffectChain makes copies and runs them.
///
/// One thread at a time calls a unit, and never a device's: it may allocate memory, lock, and wait for
/// another process, as long as it is faster than real time. It has to give up by itself when that process
/// hangs, because stopping playback waits until it returns.
class QMEffectUnit : public platform::Archivable {
public:
    /// Returns a unit with the same settings, which hasn't processed any sound yet.
    std::shared_ptr<QMEffectUnit> copy() const;

    /// Name and manufacturer together identify a unit, also for the user.
    virtual QString name() const = 0;
    virtual QString manufacturer() const { return {}; }
    /// Returns false if this object only keeps the place and the settings of a missing unit.
    virtual bool isInstalled() const { return true; }

    /// Returns values that property lists support. Code that changes the settings of a unit in a rack has to
    /// post QMTrack::EffectsChanged.
    virtual QVariantMap settings() const = 0;
    /// May also be called between two blocks of a sound.
    virtual void setSettings(const QVariantMap &settings) = 0;
    /// Whether the unit is skipped. Only the chain uses this value, never the unit itself.
    bool bypass() const { return _bypass; }
    void setBypass(bool bypass) { _bypass = bypass; }

    /// Returns a number that increases when settings change the latency, so that a running copy can't apply
    /// them.
    virtual int revision() const { return 0; }

    /// Called before the first frame. The format has floats, with a buffer for each of one or two channels.
    /// Returns false if the unit doesn't support it.
    virtual bool initialiseWithFormat(const platform::StreamDescription &format) = 0;
    /// Returns by how many frames the output is delayed. Called once, after initialiseWithFormat.
    virtual int64_t latency() const { return 0; }
    /// Changes frames in place, in all buffers of the format. Frames is always QMEffectChain::BlockFrames.
    virtual void process(const platform::AudioBuffers &buffers, int64_t frames) = 0;
    /// Set before initialiseWithFormat if somebody listens, so that nobody can wait for a unit that hangs.
    /// The unit may then have no output for a block, and returns true from isLate().
    virtual void setLive(bool) {}
    virtual bool isLate() const { return false; }
    /// Returns why the unit couldn't be initialised, or delivers no sound any more.
    virtual std::optional<platform::Error> error() const { return {}; }

    /// All classes are stored in the same form, so that documents can be opened when a unit is missing.
    QStringList archivedClasses() const final { return {"QMAUWrapper", "NSObject"}; }
    void encode(platform::ArchiveEncoder &encoder) const final;

protected:
    /// Returns a new unit of the same kind. Its settings don't matter.
    virtual std::shared_ptr<QMEffectUnit> another() const = 0;

private:
    bool _bypass = false;
};
