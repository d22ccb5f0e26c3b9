#pragma once

#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>

/// Reverses the selection.
class QMReverseAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMReverseAction)
public:
    QMReverseAction();
    bool hasSettings() const override { return false; }
    double approximateDuration() const override { return 0.8; }

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};
