#pragma once

#include "platform/audio/AudioBuffers.h"
#include "platform/base/KeyedArchive.h"

#include <memory>
#include <optional>

/// An effect that a track is heard through, with its settings. The one in a track's rack is what the user
/// sets and documents keep; a QMEffectChain makes others like it, and runs these.
///
/// One thread at a time calls it, and never a device's: a unit may allocate, lock, and wait for another
/// process, as long as it is faster than the sound. It gives up by itself what hangs, for who stops playing
/// waits until it returns.
class QMEffectUnit : public platform::Archivable {
public:
    /// With the same settings. It has heard nothing yet.
    std::shared_ptr<QMEffectUnit> copy() const;

    /// Together they tell it from other units, for the user, too.
    virtual QString name() const = 0;
    virtual QString manufacturer() const { return {}; }
    /// No: it only keeps the place and the settings of one that isn't there.
    virtual bool isInstalled() const { return true; }

    /// What a property list can hold. Whoever changes those of a unit in a rack posts
    /// QMTrack::EffectsChanged.
    virtual QVariantMap settings() const = 0;
    /// Also between two blocks of a sound.
    virtual void setSettings(const QVariantMap &settings) = 0;
    /// Whether the sound passes it by. That is the chain's work, and no unit looks at it.
    bool bypass() const { return _bypass; }
    void setBypass(bool bypass) { _bypass = bypass; }

    /// Grows with settings that a running copy can't take over, since they change its latency.
    virtual int revision() const { return 0; }

    /// Before the first frame: floats, with a buffer for each of one or two channels. No: it can't work on
    /// that.
    virtual bool initialiseWithFormat(const platform::StreamDescription &format) = 0;
    /// So many frames later than it went in the sound comes out. Asked once, after initialiseWithFormat.
    virtual int64_t latency() const { return 0; }
    /// Changes frames where they lie, in all buffers of the format: QMEffectChain::BlockFrames each time.
    virtual void process(const platform::AudioBuffers &buffers, int64_t frames) = 0;
    /// Somebody listens, and can't wait for a unit that hangs. Such a unit may have nothing for a block, and
    /// then says that it is late. Before initialiseWithFormat.
    virtual void setLive(bool) {}
    virtual bool isLate() const { return false; }
    /// Why it could not be initialised, or has no sound to give any more.
    virtual std::optional<platform::Error> error() const { return {}; }

    /// All kinds are kept alike, so that documents open wherever one is missing.
    QStringList archivedClasses() const final { return {"QMAUWrapper", "NSObject"}; }
    void encode(platform::ArchiveEncoder &encoder) const final;

protected:
    /// One of the same kind, with whatever settings.
    virtual std::shared_ptr<QMEffectUnit> another() const = 0;

private:
    bool _bypass = false;
};
