#pragma once

#include "framework/effects/QMKeyedBatchAction.h"

#include <QCoreApplication>

/// Inserts silence before the selection; in batches, this is the beginning of each file. The setting
/// "QMDuration" is in seconds.
class QMAddSilence : public QMKeyedBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMAddSilence)
public:
    QMAddSilence();

    QString nameWithSettings(const QVariant &settings) const override;
    QMSettingsDialog *makeController() const override;
    double approximateDuration() const override { return 0.2; }

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};
