#pragma once

#include "app/generators/QMToneGenerator.h"

#include <QVariantMap>

/// Two sounds of ten harmonics each, between which it goes to and fro.
struct QMComplexWave {
    static constexpr size_t Harmonics = 10;

    double frequency; ///< Hz, of the first harmonic
    double attack;    ///< seconds until it has its level
    double decay; ///< seconds in which the first harmonic falls to 1/e, and each other one faster; 0: never
    double cycle; ///< seconds from the first sound to the second and back; 0: there is only the first
    std::array<std::array<double, Harmonics>, 2> levels;

    /// "basefreq", "attack", "decay", "modfreq", the levels "amp1" and "amp2" of both sounds, and those of
    /// their harmonics, "1wave1" to "2wave10".
    explicit QMComplexWave(const QVariantMap &settings);
    static QVariantMap defaults();
    bool operator==(const QMComplexWave &) const = default;

    void fill(std::span<float> frames, int64_t position, double rate) const;
};

using QMComplexWaveGenerator = QMToneGenerator<QMComplexWave>;
