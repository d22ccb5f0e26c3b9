#include "app/effects/QMSoundTouchSettings.h"

#include "platform/base/Numbers.h"

#include <algorithm>
#include <cmath>
#include <optional>

static constexpr double MostSemitones = 12;

const QVariantMap QMSoundTouchSettings::defaults = {
    {"pitch", 0.0},      {"pitchDisplay", "0"}, {"speed", 100.0}, {"logspeed", 0.0},
    {"semitones", true}, {"quality", 1},        {"lock", false}};

QVariantMap QMSoundTouchSettings::parameters(const QVariantMap &settings) {
    // Rounded, so that a ratio like 1.5 is exact.
    const auto ratio = [](double octaves) { return double(float(std::exp2(octaves))); };
    return {{"pitch", ratio(settings["pitch"].toDouble() / 12)},
            {"speed", ratio(settings["logspeed"].toDouble())},
            {"quality", settings["quality"].toInt() + 1}};
}

static QString textOfPitch(double semitones, bool inSemitones) {
    return inSemitones ? platform::shownNumber(semitones, 3)
                       : platform::shownNumber(std::exp2(semitones / 12) * 100, 3) + "%";
}

QVariantMap QMSoundTouchSettings::forParameters(const QVariantMap &parameters) {
    const double pitch = 12 * std::log2(parameters["pitch"].toDouble()),
                 speed = parameters["speed"].toDouble();
    QVariantMap settings = defaults;
    settings.insert({{"pitch", pitch},
                     {"pitchDisplay", textOfPitch(pitch, true)},
                     {"speed", 100 * speed},
                     {"logspeed", std::log2(speed)},
                     {"quality", parameters["quality"].toInt() - 1}});
    return settings;
}

/// Returns the typed pitch in semitones, limited to the range of the dialog, or nullopt if it isn't a number.
static std::optional<double> typedPitch(QString text, bool inSemitones) {
    const bool inPercent = !inSemitones || text.contains('%');
    const std::optional<double> number = platform::typedNumber(text.remove('%'), false);
    if (!number)
        return {};
    const double semitones = inPercent ? 12 * std::log2(std::max(*number, 0.0) / 100) : *number;
    return std::clamp(semitones, -MostSemitones, MostSemitones);
}

void QMSoundTouchSettings::setValue(const QString &key, const QVariant &value) {
    const bool lock = this->value("lock").toBool();
    const double pitch = this->value("pitch").toDouble(), speed = this->value("logspeed").toDouble();
    const auto changePitch = [&](double semitones) {
        setPitchAndSpeed(semitones, lock ? semitones / 12 : speed);
    };
    const auto changeSpeed = [&](double octaves) { setPitchAndSpeed(lock ? 12 * octaves : pitch, octaves); };

    if (key == "pitch") {
        changePitch(value.toDouble());
    } else if (key == "pitchDisplay") {
        changePitch(typedPitch(value.toString(), this->value("semitones").toBool()).value_or(pitch));
    } else if (key == "logspeed") {
        changeSpeed(value.toDouble());
    } else if (key == "speed") {
        changeSpeed(value.toDouble() > 0 ? std::log2(value.toDouble() / 100) : speed);
    } else {
        DictionarySettings::setValue(key, value);
        if (key == "semitones")
            setPitchAndSpeed(pitch, speed);
        if (key == "lock" && value.toBool()) {
            const double both = (pitch / 12 + speed) / 2;
            setPitchAndSpeed(12 * both, both);
        }
    }
}

void QMSoundTouchSettings::reset() { setPitchAndSpeed(0, 0); }

/// Changes both values at once, so that no preview uses only one of them.
void QMSoundTouchSettings::setPitchAndSpeed(double semitones, double octaves) {
    QVariantMap all = values();
    all.insert({{"pitch", semitones},
                {"pitchDisplay", textOfPitch(semitones, all["semitones"].toBool())},
                {"speed", 100 * std::exp2(octaves)},
                {"logspeed", octaves}});
    setValues(all);
}
