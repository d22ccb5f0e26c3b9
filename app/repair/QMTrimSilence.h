#pragma once

#include "framework/effects/QMKeyedBatchAction.h"

#include <QCoreApplication>

/// Removes the silence before and after a sound. Its settings are:
///
///     QMTotal                              only digital silence counts, and not all below
///     QMLevel                              in decibels
///     QMTrimStart, QMTrimEnd               where it removes silence
///     QMLeftoverStart, QMLeftoverEnd       and how many milliseconds it leaves there
class QMTrimSilence : public QMKeyedBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMTrimSilence)
public:
    QMTrimSilence();

    QString nameWithSettings(const QVariant &settings) const override;
    QMSettingsDialog *makeController() const override;
    double approximateDuration() const override { return 0.8; }

protected:
    /// Works on the whole track, whatever is selected.
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};
