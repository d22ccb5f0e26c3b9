/*
 * Sets up amplifying from a map of settings, whose defaults serve both the action and its dialog.
 * When applied, the map goes to a QMAmplifyEffect as a whole, which is then run over the track.
 */
#include "app/effects/QMAmplifyAction.h"

#include "framework/effects/ApplyToTrack.h"
#include "framework/effects/QMAmplifyEffect.h"
#include "framework/effects/QMLevelController.h"
#include "framework/effects/QMLevelSettings.h"

static const QVariantMap defaults = {
    {"level", 1.0}, {"unit", 0}, {"fading", 0}, {"duration", 0.4}, {"type", 0}};

QMAmplifyAction::QMAmplifyAction() : QMStandardBatchAction("QMAmplifyAction", tr("Amplify"), defaults) {
    setChannels(1, 2);
}

QString QMAmplifyAction::nameWithSettings(const QVariant &settings) const {
    return tr("Amplify by %1").arg(QMLevelSettings::text(settings.toMap()));
}

QMSettingsDialog *QMAmplifyAction::makeController() const {
    return new QMLevelController("AmplifyWindow", "QMAmplifySettings", defaults);
}

platform::Result<> QMAmplifyAction::apply(QMTrack &track, const QMSoundSelection &selected,
                                          QMProcessing &task) const {
    // A level of 1 leaves the volume as it is, so the other settings aren't looked at.
    if (settings().toMap()["level"].toDouble() == 1)
        return {};
    return applyToTrack(*std::make_shared<QMAmplifyEffect>(settings().toMap()), track, selected, task);
}
