#pragma once

#include "app/generators/QMToneGenerator.h"

#include <QVariantMap>

/// A sound that alternates between two tones with ten harmonics each.
struct QMComplexWave {
    static constexpr size_t Harmonics = 10;

    double frequency; ///< in Hz, of the first harmonic
    double attack;    ///< the seconds until the full level is reached
    /// The seconds in which the first harmonic falls to 1/e; higher ones fall faster; 0 for no decay.
    double decay;
    double cycle; ///< the seconds from the first tone to the second and back; 0 for only the first tone
    std::array<std::array<double, Harmonics>, 2> levels;

    /// Reads "basefreq", "attack", "decay", "modfreq", the levels "amp1" and "amp2" of both tones, and those
    /// of their harmonics, "1wave1" to "2wave10".
    explicit QMComplexWave(const QVariantMap &settings);
    static QVariantMap defaults();
    bool operator==(const QMComplexWave &) const = default;

    void fill(std::span<float> frames, int64_t position, double rate) const;
};

using QMComplexWaveGenerator = QMToneGenerator<QMComplexWave>;
