#pragma once

#include "app/units/QMAudioUnitsHolder.h"
#include "framework/sources/QMEffectUnit.h"

#include <mutex>

/// An effect unit with what the user has set: in the rack of a track, in a rack that is applied, or alone.
/// It needs no running unit for that, and keeps its settings whatever happens to one. What a QMEffectChain
/// runs are copies, and `OpenUnit` shows one to the user.
class QMAUWrapper : public QMEffectUnit {
public:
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

    bool initialiseWithFormat(const platform::StreamDescription &format) override;
    int64_t latency() const override;
    void process(const platform::AudioBuffers &buffers, int64_t frames) override;

protected:
    std::shared_ptr<QMEffectUnit> another() const override;

private:
    const QMAudioUnitsHolder _holder;
    mutable std::mutex _mutex; // guards the settings
    QVariantMap _settings;
};
