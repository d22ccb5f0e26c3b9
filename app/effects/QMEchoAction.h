#pragma once

#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>

/// Adds an echo (see QMEchoEffect), which may continue after the selection.
class QMEchoAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMEchoAction)
public:
    QMEchoAction();
    QMSettingsDialog *makeController() const override;

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};
