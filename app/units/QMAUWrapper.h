#pragma once

#include "app/units/QMAudioUnitsHolder.h"
#include "framework/sources/QMEffectUnit.h"

#include <mutex>

namespace platform {
class UnitProcess;
}

/// An effect unit with what the user has set: in the rack of a track, in a rack that is applied, or alone.
/// It needs no running unit for that, and keeps its settings whatever happens to one. What a QMEffectChain
/// runs are copies, and `OpenUnit` shows one to the user.
class QMAUWrapper : public QMEffectUnit {
public:
    /// Has documents find their units: once, when the editor starts.
    static void addMaker();

    explicit QMAUWrapper(const QMAudioUnitsHolder &holder);
    ~QMAUWrapper() override;

    const QMAudioUnitsHolder &holder() const { return _holder; }

    QString name() const override { return _holder.name; }
    QString manufacturer() const override { return _holder.manufacturer(); }
    bool isInstalled() const override;
    /// {"params": …}, which name the unit. Any thread may ask.
    QVariantMap settings() const override;
    /// Those of another unit change nothing.
    void setSettings(const QVariantMap &settings) override;

    int revision() const override { return _revision; }
    void addRevision() { _revision++; }
    bool initialiseWithFormat(const platform::StreamDescription &format) override;
    int64_t latency() const override { return _latency; }
    void process(const platform::AudioBuffers &buffers, int64_t frames) override;
    void setLive(bool isLive) override { _isLive = isLive; }
    bool isLate() const override { return _isLate; }
    std::optional<platform::Error> error() const override { return _error; }

    /// From now on this process hears what one of the copies gets to work on. Nobody else must hold it.
    void setListener(const std::shared_ptr<platform::UnitProcess> &process);

protected:
    std::shared_ptr<QMEffectUnit> another() const override;

private:
    class Listener;

    QMAUWrapper(const QMAudioUnitsHolder &holder, const std::shared_ptr<Listener> &listener);
    void fail(const QString &reason);

    const QMAudioUnitsHolder _holder;
    const std::shared_ptr<Listener> _listener; ///< shared by all copies
    mutable std::mutex _mutex;                 // guards the settings
    QVariantMap _settings;

    int _revision = 0;

    // Of a copy that runs:
    std::shared_ptr<platform::UnitProcess> _process;
    bool _isLive = false, _isLate = false;
    int64_t _latency = 0;
    float _loudest = 1; ///< that it was given
    std::optional<platform::Error> _error;
};
