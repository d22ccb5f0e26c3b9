#pragma once

#include "app/units/QMAudioUnitsHolder.h"
#include "framework/sources/QMEffectUnit.h"

#include <mutex>

namespace platform {
class UnitProcess;
}

/// An effect unit with its settings: in the rack of a track, in a rack that is applied, or alone. It doesn't
/// need a running unit, and keeps its settings whatever happens to one. A QMEffectChain runs copies of it,
/// and an OpenUnit shows it to the user.
class QMAUWrapper : public QMEffectUnit {
public:
    /// Lets documents find their effect units. Call it once, when the editor starts.
    static void addMaker();

    explicit QMAUWrapper(const QMAudioUnitsHolder &holder);
    ~QMAUWrapper() override;

    const QMAudioUnitsHolder &holder() const { return _holder; }

    QString name() const override { return _holder.name; }
    QString manufacturer() const override { return _holder.manufacturer(); }
    bool isInstalled() const override; ///< also true while the installed units aren't known yet
    /// Returns {"params": …}, which also identifies the unit. Can be called on any thread.
    QVariantMap settings() const override;
    /// Changes the settings. Those of another unit are ignored.
    void setSettings(const QVariantMap &settings) override;

    int revision() const override { return _revision; }
    void addRevision() { _revision++; }
    bool initialiseWithFormat(const platform::StreamDescription &format) override;
    int64_t latency() const override { return _latency; }
    void process(const platform::AudioBuffers &buffers, int64_t frames) override;
    void setLive(bool isLive) override { _isLive = isLive; }
    bool isLate() const override { return _isLate; }
    std::optional<platform::Error> error() const override { return _error; }

    /// Sends the sound that one of the running copies processes to this process, too. Nobody else may hold
    /// the process.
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

    // Only for a running copy:
    std::shared_ptr<platform::UnitProcess> _process;
    bool _isLive = false, _isLate = false;
    int64_t _latency = 0;
    float _loudest = 1; ///< the highest peak of the incoming sound
    std::optional<platform::Error> _error;
};
