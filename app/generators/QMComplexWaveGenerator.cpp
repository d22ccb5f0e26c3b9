#include "app/generators/QMComplexWaveGenerator.h"

#include "app/generators/Partial.h"

#include <algorithm>
#include <cmath>

static QString harmonicKey(size_t sound, size_t harmonic) {
    return QString("%1wave%2").arg(sound + 1).arg(harmonic + 1);
}

/// Converts a slider's value to a level. Sliders go from -12, which is nearly silent, to 12, which is full
/// scale.
static double level(const QVariant &slider) { return std::pow(10, (slider.toDouble() - 12) / 10); }

QVariantMap QMComplexWave::defaults() {
    QVariantMap settings = {{"duration", 1.0}, {"dursel", false}, {"basefreq", 440.0}, {"modfreq", 1.0},
                            {"decay", 0.0},    {"attack", 0.0},   {"amp1", 12.0},      {"amp2", 12.0}};
    for (const size_t sound : {0, 1})
        for (size_t harmonic = 0; harmonic < Harmonics; harmonic++)
            settings[harmonicKey(sound, harmonic)] = harmonic == 0 ? 12.0 : -12.0;
    return settings;
}

QMComplexWave::QMComplexWave(const QVariantMap &settings) :
    frequency(settings["basefreq"].toDouble()),
    attack(std::max(settings["attack"].toDouble(), 0.001)),
    decay(std::max(settings["decay"].toDouble(), 0.0)),
    cycle(std::max(settings["modfreq"].toDouble(), 0.0)) {
    for (const size_t sound : {0, 1}) {
        const double whole = level(settings[QString("amp%1").arg(sound + 1)]);
        for (size_t harmonic = 0; harmonic < Harmonics; harmonic++)
            levels[sound][harmonic] = whole * level(settings[harmonicKey(sound, harmonic)]);
    }
}

void QMComplexWave::fill(std::span<float> frames, int64_t position, double rate) const {
    std::array<std::vector<double>, 2> sounds;
    for (size_t sound = 0; sound < (cycle > 0 ? 2 : 1); sound++) {
        sounds[sound].resize(frames.size());
        for (size_t i = 0; i < Harmonics; i++) {
            const auto number = double(i + 1);
            Partial{number * frequency, levels[sound][i], 0, decay / number}.addTo(sounds[sound], position,
                                                                                   rate);
        }
    }
    std::ranges::copy(sounds[0], frames.begin());
    if (cycle > 0) {
        std::vector<double> share(frames.size(), 0.5);
        Partial{1 / cycle, 0.5, 0.25}.addTo(share, position, rate);
        for (size_t i = 0; i < frames.size(); i++)
            frames[i] = float(std::lerp(sounds[1][i], sounds[0][i], share[i]));
    }
    for (size_t i = 0; i < frames.size() && double(position + int64_t(i)) < attack * rate; i++)
        frames[i] *= float(double(position + int64_t(i)) / (attack * rate));
}
