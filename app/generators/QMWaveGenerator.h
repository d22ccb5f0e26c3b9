#pragma once

#include "app/generators/QMToneGenerator.h"

#include <QVariantMap>

/// A wave of a simple shape.
struct QMWave {
    enum Shape { Sine, Square, Triangle, Sawtooth }; ///< as settings number them

    Shape shape;
    double frequency; ///< Hz
    double level;

    /// "type", "frequency", and "amplitude" in percent.
    explicit QMWave(const QVariantMap &settings);
    bool operator==(const QMWave &) const = default;

    void fill(std::span<float> frames, int64_t position, double rate) const;
};

using QMWaveGenerator = QMToneGenerator<QMWave>;
