/*
 * Declares the batch action for changing the volume, which supplies its own name, dialog and
 * processing to QMStandardBatchAction and leaves the calculation to an effect.
 */
#pragma once

#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>

/// Makes the selection louder or quieter (see QMAmplifyEffect).
class QMAmplifyAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMAmplifyAction)
public:
    QMAmplifyAction();
    QString nameWithSettings(const QVariant &settings) const override;
    QMSettingsDialog *makeController() const override;

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};
