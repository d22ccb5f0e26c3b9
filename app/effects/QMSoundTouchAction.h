#pragma once

#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>

/// Makes sound higher or lower, and faster or slower (QMTimePitchEffect).
class QMSoundTouchAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMSoundTouchAction)
public:
    QMSoundTouchAction();
    QMSettingsDialog *makeController() const override;

    /// The parameters of the effect.
    QVariant recorded() const override;
    void setRecorded(const QVariantMap &recorded) override;

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};
