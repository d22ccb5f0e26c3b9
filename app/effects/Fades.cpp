/*
 * The fades differ only in how they set up a QMFadingsEffect: with a fade at one end, at both
 * ends, or as a ramp between two levels. Each apply method works out lengths in frames and passes
 * its effect to one helper, which names it and runs it over the track with hard seams. Settings
 * hold seconds and percent, which are converted to frames and factors just before use.
 */
#include "app/effects/Fades.h"

#include "framework/dialogs/QMSettingsDialog.h"
#include "framework/effects/ApplyToTrack.h"
#include "framework/effects/QMFadingsEffect.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

#include <cmath>

using platform::Result;

static Result<> fade(const std::shared_ptr<QMFadingsEffect> &effect, const QString &name, QMTrack &track,
                     const QMSoundSelection &selected, QMProcessing &task) {
    effect->setEffectName(name);
    return applyToTrack(*effect, track, selected, task, QMSeams::Hard);
}

// --- In or out

QMFadingsAction::QMFadingsAction(const QString &direction, int curve) :
    QMStandardBatchAction("QMFadingsAction", {}, direction), _curve(curve) {
    setNeedsStretch();
}

Result<> QMFadingsAction::apply(QMTrack &track, const QMSoundSelection &selected, QMProcessing &task) const {
    const auto effect = std::make_shared<QMFadingsEffect>();
    // The curve was fixed when the action was created, so changing the user's preference later
    // doesn't affect this action.
    effect->setFadingType(QMFadingsEffect::Type(_curve));
    // The fade takes up the whole range, and only the length for its own direction is set.
    const int64_t length = rangeForEffect(track, selected).length();
    fadesIn() ? effect->setInLength(length) : effect->setOutLength(length);
    return fade(effect, title(), track, selected, task);
}

// --- Fades with a duration

static const QVariantMap timeDefaults = {{"duration", 0.2}};

QMTimedFadeAction::QMTimedFadeAction(const QString &className, const QString &title,
                                     const QString &settingsName) :
    QMStandardBatchAction(className, title, timeDefaults), _settingsName(settingsName) {}

QMSettingsDialog *QMTimedFadeAction::makeController() const {
    auto *dialog = new QMSettingsDialog("FadingTimeWindow", _settingsName, timeDefaults);
    dialog->setWindowTitle(title());
    return dialog;
}

int64_t QMTimedFadeAction::fadingFrames(const QMTrack &track) const {
    return std::llround(settings().toMap()["duration"].toDouble() * track.sound()->quality().rate());
}

// --- In and out

QMSymmetricFadeAction::QMSymmetricFadeAction() :
    QMTimedFadeAction("QMSymmetricFadeAction", tr("Symmetric Fade"), "QMSymmetricFadeSettings") {
    setNeedsStretch();
}

Result<> QMSymmetricFadeAction::apply(QMTrack &track, const QMSoundSelection &selected,
                                      QMProcessing &task) const {
    const int64_t length = fadingFrames(track);
    const auto effect = std::make_shared<QMFadingsEffect>();
    effect->setInLength(length);
    effect->setOutLength(length);
    return fade(effect, title(), track, selected, task);
}

// --- From one level to another

static const QVariantMap rampDefaults = {{"startLevel", 100.0}, {"endLevel", 100.0}}; // in percent

QMRampAction::QMRampAction() : QMStandardBatchAction("QMRampAction", tr("Ramp"), rampDefaults) {}

QMSettingsDialog *QMRampAction::makeController() const {
    return new QMSettingsDialog("RampWindow", "QMRampSettings", rampDefaults);
}

Result<> QMRampAction::apply(QMTrack &track, const QMSoundSelection &selected, QMProcessing &task) const {
    const QVariantMap map = settings().toMap();
    // Going from 100 to 100 percent would change nothing, so the track isn't touched.
    if (map == rampDefaults)
        return {};
    // A ramp is one linear fade-in over the whole range, whose lowest and highest points are
    // replaced by the two levels. A start of 50 and an end of 100 percent become 0.5 and 1.0. The
    // end may also be the lower level, which makes the sound quieter.
    const auto effect = std::make_shared<QMFadingsEffect>(QMFadingsEffect::Linear);
    effect->setInLength(rangeForEffect(track, selected).length());
    effect->setOutAmpl(map["startLevel"].toDouble() / 100);
    effect->setInAmpl(map["endLevel"].toDouble() / 100);
    return fade(effect, title(), track, selected, task);
}
