#pragma once

#include "framework/effects/QMKeyedBatchAction.h"

#include <QCoreApplication>

/// Removes the silence before and after a sound. Its settings are:
///
///     QMTotal                              removes only digital silence instead of all quiet sound
///     QMLevel                              the highest level of silence, in decibels
///     QMTrimStart, QMTrimEnd               the ends where silence is removed
///     QMLeftoverStart, QMLeftoverEnd       the milliseconds of silence that are left there
class QMTrimSilence : public QMKeyedBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMTrimSilence)
public:
    QMTrimSilence();

    QString nameWithSettings(const QVariant &settings) const override;
    QMSettingsDialog *makeController() const override;
    double approximateDuration() const override { return 0.8; }

protected:
    /// Trims the whole track, even if only a part is selected.
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};
