#pragma once

#include "framework/effects/QMStandardBatchAction.h"

#include <QCoreApplication>

/// Changes the pitch and the speed of the selection (see QMTimePitchEffect).
class QMSoundTouchAction : public QMStandardBatchAction {
    Q_DECLARE_TR_FUNCTIONS(QMSoundTouchAction)
public:
    QMSoundTouchAction();
    QMSettingsDialog *makeController() const override;

    /// Records the parameters of the effect instead of the dialog's settings.
    QVariant recorded() const override;
    void setRecorded(const QVariantMap &recorded) override;

protected:
    platform::Result<> apply(QMTrack &track, const QMSoundSelection &selected,
                             QMProcessing &task) const override;
};
