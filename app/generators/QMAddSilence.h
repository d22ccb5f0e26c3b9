#pragma once

#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>

/// Inserts silence before what is selected: in batches, at the beginning of each file. Its settings are
/// "QMDuration", in seconds.
class QMAddSilence : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMAddSilence)
public:
    QMAddSilence();

    QString nameWithSettings(const QVariant &settings) const override;
    QMSettingsDialog *makeController() const override;
    double approximateDuration() const override { return 0.2; }

    QStringList archivedClasses() const override { return QMBatchAction::archivedClasses(); }
    void encode(platform::ArchiveEncoder &encoder) const override;
    void decode(const platform::ArchiveDecoder &decoder) override;

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};
