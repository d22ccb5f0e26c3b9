#pragma once

#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>

/// Removes the silence before and after a sound. Its settings are:
///
///     QMTotal                              only digital silence counts, and not all below
///     QMLevel                              in decibels
///     QMTrimStart, QMTrimEnd               where it removes silence
///     QMLeftoverStart, QMLeftoverEnd       and how many milliseconds it leaves there
class QMTrimSilence : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMTrimSilence)
public:
    QMTrimSilence();

    QString nameWithSettings(const QVariant &settings) const override;
    QString taskName() const override { return title(); }
    QMSettingsDialog *makeController() const override;
    double approximateDuration() const override { return 0.8; }

    QStringList archivedClasses() const override { return QMBatchAction::archivedClasses(); }
    void encode(platform::ArchiveEncoder &encoder) const override;
    void decode(const platform::ArchiveDecoder &decoder) override;

protected:
    /// Works on the whole track, whatever is selected.
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};
