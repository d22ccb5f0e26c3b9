#pragma once

#include "app/generators/QMToneGenerator.h"

#include <QVariantMap>

/// A wave with a simple shape.
struct QMWave {
    enum Shape { Sine, Square, Triangle, Sawtooth }; ///< as stored in settings

    Shape shape;
    double frequency; ///< in Hz
    double level;

    /// Reads "type", "frequency", and "amplitude" in percent.
    explicit QMWave(const QVariantMap &settings);
    bool operator==(const QMWave &) const = default;

    void fill(std::span<float> frames, int64_t position, double rate) const;
};

using QMWaveGenerator = QMToneGenerator<QMWave>;
