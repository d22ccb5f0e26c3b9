#include "app/equalizers/DenoisingControllers.h"

#include "app/equalizers/BandFit.h"
#include "app/equalizers/QMNoiseLearner.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/playback/QMPlayer.h"
#include "platform/desktop/Refusal.h"

#include <QPushButton>
#include <algorithm>
#include <cmath>
#include <numbers>

// --- White noise

const QVariantMap QMWhiteNoiseController::defaults = {{"value", -45.0}};

QMWhiteNoiseController::QMWhiteNoiseController() :
    QMEffectController("WhiteNoise", "QMWhiteNoise", defaults),
    _effect(std::make_shared<QMDenoisingEffect>(QString(), QMDenoising(noise(defaults, rate()), rate()))) {}

QMNoiseProfile QMWhiteNoiseController::noise(const QVariantMap &settings, double rate) {
    const double level = settings["value"].toDouble();
    return QMNoiseProfile::withLevels([level](double) { return level; }, rate);
}

void QMWhiteNoiseController::updateSettings() {
    _effect->setSettings(QMDenoising(noise(settings(), rate()), rate()));
}

// --- Noise in bands

const QMBands &QMMultibandNoiseController::bands() { return *QMBands::withCount(5); }

QVariantMap QMMultibandNoiseController::defaults() {
    QVariantMap defaults = bands().flat();
    defaults["preamp"] = -45.0;
    return defaults;
}

QMMultibandNoiseController::QMMultibandNoiseController() :
    QMCurveController("MultiBandDenoise", "QMMultibandNoiseSettings5", defaults()),
    _learnButton(form()->findChild<QPushButton *>("learnButton")),
    _learner(std::make_shared<QMNoiseLearner>()),
    _effect(std::make_shared<QMDenoisingEffect>(QString(), QMDenoising(noise(defaults(), rate()), rate()))) {
    _learner->setProcessing(false);
    showBands(bands());
    _learnButton->hide();
    connect(_learnButton, &QPushButton::toggled, this, &QMMultibandNoiseController::learnNoise);
}

/// Returns the levels of the noise. Bands count only half, because stored settings have always meant that.
static QMCurveView::Curve levelsOf(const QVariantMap &settings) {
    const auto preset = std::make_shared<const CEquPreset>(QMMultibandNoiseController::bands(), settings);
    return [preset, level = settings["preamp"].toDouble()](double frequency) {
        return level + preset->GetFactorDB(frequency) / 2;
    };
}

QMNoiseProfile QMMultibandNoiseController::noise(const QVariantMap &settings, double rate) {
    return QMNoiseProfile::withLevels(levelsOf(settings), rate);
}

QMCurveView::Curve QMMultibandNoiseController::curve() const { return levelsOf(settings()); }

double QMMultibandNoiseController::bandFor(double decibels) const {
    return std::clamp(2 * (decibels - settings()["preamp"].toDouble()), -200.0, 200.0);
}

void QMMultibandNoiseController::setTrack(const std::shared_ptr<QMTrack> &track) {
    QMCurveController::setTrack(track);
    if (!track)
        return;
    _learner->readFrom(_effect->source());
    _effect->readFrom(_learner);
    _learnButton->show();
    platform::Notifications::observe(this, QMPlayer::Stopped, player(),
                                     &QMMultibandNoiseController::stopPlaying);
}

void QMMultibandNoiseController::updateSettings() {
    QMCurveController::updateSettings();
    _effect->setSettings(QMDenoising(noise(settings(), rate()), rate()));
}

void QMMultibandNoiseController::learnNoise(bool on) {
    _learner->setProcessing(on);
    if (on) {
        if (!player()->isPlaying())
            play();
    } else if (const auto noise = _learner->profile()) {
        doSetSettings(settingsFor(*noise, rate()));
        rememberSettings(); // lets the user cancel, select the sound to be changed, and come back
    }
}

void QMMultibandNoiseController::stopPlaying(const platform::Notice &) { _learnButton->setChecked(false); }

QVariantMap QMMultibandNoiseController::settingsFor(const QMNoiseProfile &noise, double rate) {
    std::vector<double> decibels;
    for (const float power : noise.powersAt(rate))
        decibels.push_back(10 * std::log10(double(power) + 1e-20) + 32.5);
    const std::vector<double> levels = bandsLike(decibels, rate, bands());
    const auto [lowest, highest] = std::ranges::minmax(levels);
    const double middle = (std::min(lowest, 0.0) + highest) / 2;
    QVariantMap settings{{"preamp", middle}};
    for (size_t i = 0; i < levels.size(); i++)
        settings[QMBands::key(int(i))] = 2 * (levels[i] - middle);
    return settings;
}

// --- Frequencies

const QVariantMap QMFrequencyBandController::defaults = {
    {"leftfreq", 45.0}, {"rightfreq", 65.0}, {"width", 5.0}};

QMResponse::Gain QMFrequencyBandController::gain(const QVariantMap &settings) {
    const double from = settings["leftfreq"].toDouble(), to = settings["rightfreq"].toDouble(),
                 width = settings["width"].toDouble();
    return [=](double frequency) {
        const double outside = std::max(from - frequency, frequency - to);
        if (outside <= 0 || outside >= width)
            return outside <= 0 ? 0.0 : 1.0;
        return (1 - std::cos(outside / width * std::numbers::pi)) / 2;
    };
}

/// Adjusts the curve's range to sounds whose frequencies are far above or below those that people hear.
void QMFrequencyBandController::setTrack(const std::shared_ptr<QMTrack> &track) {
    QMCurveController::setTrack(track);
    if (const double highest = rate() / 2; highest < 500 || highest > 24000)
        form()->findChild<QMCurveView *>("curve")->setFrequencies(std::min(20.0, highest / 1000), highest);
}

QMCurveView::Curve QMFrequencyBandController::curve() const {
    return [gain = gain(settings())](double frequency) {
        constexpr double Silent = 1e-5;
        return 20 * std::log10(std::max(gain(frequency), Silent));
    };
}

bool QMFrequencyBandController::validateDialog() {
    if (!QMCurveController::validateDialog())
        return false;
    if (settings()["rightfreq"].toDouble() >= settings()["leftfreq"].toDouble())
        return true;
    auto *field = form()->findChild<QWidget *>("rightfreq");
    field->setFocus();
    platform::Refusal::show(field->findChild<QLineEdit *>(), tr("At least as much as From"));
    return false;
}
