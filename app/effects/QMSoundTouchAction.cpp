#include "app/effects/QMSoundTouchAction.h"

#include "app/effects/QMSoundTouchController.h"
#include "app/effects/QMSoundTouchSettings.h"
#include "app/effects/QMTimePitchEffect.h"
#include "framework/effects/ApplyToTrack.h"
#include "platform/base/Errors.h"

QMSoundTouchAction::QMSoundTouchAction() :
    QMStandardBatchAction("QMSoundTouchAction", tr("Change Pitch and Speed"),
                          QMSoundTouchSettings::defaults) {}

QMSettingsDialog *QMSoundTouchAction::makeController() const { return new QMSoundTouchController; }

QVariant QMSoundTouchAction::recorded() const { return QMSoundTouchSettings::parameters(settings().toMap()); }

void QMSoundTouchAction::setRecorded(const QVariantMap &recorded) {
    setSettings(QMSoundTouchSettings::forParameters(recorded));
}

platform::Result<> QMSoundTouchAction::apply(QMTrack &track, const QMSoundSelection &selected,
                                             QMProcessing &task) const {
    const QVariantMap parameters = recorded().toMap();
    if (!QMTimePitch::isPossible(parameters))
        return platform::errorWithText(
            tr("Pitch and speed can be between a fifth and five times the original."));
    const QMTimePitch wanted(parameters);
    if (wanted.pitch == 1 && wanted.speed == 1)
        return {};
    return applyToTrack(*std::make_shared<QMTimePitchEffect>(wanted), track, selected, task);
}
