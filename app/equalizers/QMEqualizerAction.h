#pragma once

#include "app/equalizers/CEquPreset.h"
#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>

/// All equalizers: those with bands, the curves of record players, and the one for old records.
class QMEqualizerAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMEqualizerAction)
public:
    // In place of a number of bands, as batch documents know them:
    static constexpr int Phono = 0;
    static constexpr int Records = 50;
    explicit QMEqualizerAction(int bands = Phono, int curve = 0); ///< by its number in `curves`

    QString title() const override;
    bool hasSettings() const override { return _bands != Phono; }
    QMSettingsDialog *makeController() const override;
    /// Not when it was stored with numbers that mean nothing.
    bool canChange(const QMTrack &track, const QMSoundSelection &selected) const override;

    QVariant recorded() const override;
    void setRecorded(const QVariantMap &recorded) override;

    void encode(platform::ArchiveEncoder &encoder) const override;
    void decode(const platform::ArchiveDecoder &decoder) override;

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;

private:
    int _bands;
    int _curve;
};
