#pragma once

#include "app/equalizers/CEquPreset.h"
#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>

/// The action of all equalizers: those with bands, the curves of record players, and the filter for old
/// records.
class QMEqualizerAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMEqualizerAction)
public:
    // Special numbers of bands, as stored in batch documents:
    static constexpr int Phono = 0;
    static constexpr int Records = 50;
    explicit QMEqualizerAction(int bands = Phono, int curve = 0); ///< `curve` is an index of `curves`

    QString title() const override;
    bool hasSettings() const override { return _bands != Phono; }
    QMSettingsDialog *makeController() const override;
    /// Returns false for stored settings with unknown numbers.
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
