#pragma once

#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>

/// Measures the selection, and makes it as loud as the user wants.
class QMNormalizeAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMNormalizeAction)
public:
    QMNormalizeAction();
    QString nameWithSettings(const QVariant &settings) const override;
    QMSettingsDialog *makeController() const override;
    double approximateDuration() const override { return 2; }

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};
