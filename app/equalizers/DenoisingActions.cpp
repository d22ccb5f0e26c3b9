#include "app/equalizers/DenoisingActions.h"

#include "app/equalizers/DenoisingControllers.h"
#include "app/equalizers/QMDenoisingEffect.h"
#include "app/equalizers/QMOffsetEffect.h"
#include "framework/effects/ApplyToTrack.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

using platform::Result;

Result<> QMNoiseAction::apply(QMTrack &track, const QMSoundSelection &selected, QMProcessing &task) const {
    const double rate = track.sound()->quality().rate();
    const auto effect = std::make_shared<QMDenoisingEffect>(title(), QMDenoising(noise(rate), rate));
    return applyToTrack(*effect, track, selected, task);
}

// --- A learned noise

std::optional<QMNoiseProfile> QMLearnedNoiseAction::learned;

QMLearnedNoiseAction::QMLearnedNoiseAction() :
    QMNoiseAction("QMLearnedNoiseAction", tr("Suppress Noise"), QVariant()) {}

/// Also checks the current noise, because the menu uses an action that was created before there was any.
bool QMLearnedNoiseAction::canChange(const QMTrack &track, const QMSoundSelection &selected) const {
    return (_noise || learned) && QMNoiseAction::canChange(track, selected);
}

// --- White noise

QMDenoisingAction::QMDenoisingAction() :
    QMNoiseAction("QMDenoisingAction", tr("Suppress White Noise"), QMWhiteNoiseController::defaults) {}

QString QMDenoisingAction::nameWithSettings(const QVariant &settings) const {
    return tr("Denoising at %1 dB threshold").arg(int(settings.toMap()["value"].toDouble()));
}

QMSettingsDialog *QMDenoisingAction::makeController() const { return new QMWhiteNoiseController; }

QMNoiseProfile QMDenoisingAction::noise(double rate) const {
    return QMWhiteNoiseController::noise(settings().toMap(), rate);
}

// --- Noise in bands

QMMultibandNoiseAction::QMMultibandNoiseAction() :
    QMNoiseAction("QMMultibandNoiseAction", tr("Suppress Multiband Noise"),
                  QMMultibandNoiseController::defaults()),
    _bands(QMMultibandNoiseController::bands().count) {}

QMSettingsDialog *QMMultibandNoiseAction::makeController() const { return new QMMultibandNoiseController; }

bool QMMultibandNoiseAction::canChange(const QMTrack &track, const QMSoundSelection &selected) const {
    return _bands == QMMultibandNoiseController::bands().count && QMNoiseAction::canChange(track, selected);
}

QVariant QMMultibandNoiseAction::recorded() const {
    return QVariantMap{{"settings", settings()}, {"bands", _bands}};
}

void QMMultibandNoiseAction::setRecorded(const QVariantMap &recorded) {
    QVariantMap complete = QMMultibandNoiseController::defaults();
    complete.insert(recorded["settings"].toMap());
    setSettings(complete);
    _bands = recorded["bands"].toInt();
}

QMNoiseProfile QMMultibandNoiseAction::noise(double rate) const {
    return QMMultibandNoiseController::noise(settings().toMap(), rate);
}

// --- Frequencies

QMFrequencyBandAction::QMFrequencyBandAction() :
    QMStandardBatchAction("QMFrequencyBandAction", tr("Suppress Frequency Band"),
                          QMFrequencyBandController::defaults) {}

QMSettingsDialog *QMFrequencyBandAction::makeController() const { return new QMFrequencyBandController; }

Result<> QMFrequencyBandAction::apply(QMTrack &track, const QMSoundSelection &selected,
                                      QMProcessing &task) const {
    const QMResponse response(QMFrequencyBandController::gain(settings().toMap()),
                              track.sound()->quality().rate());
    const auto effect = std::make_shared<QMResponseEffect>(title(), response, QMResponseEffect::Large);
    return applyToTrack(*effect, track, selected, task);
}

Result<> QMOffsetAction::apply(QMTrack &track, const QMSoundSelection &selected, QMProcessing &task) const {
    return applyToTrack(*std::make_shared<QMOffsetEffect>(title()), track, selected, task);
}
