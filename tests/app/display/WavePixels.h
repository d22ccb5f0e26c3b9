#pragma once

#include "framework/editor/QMVelmoraController.h"

#include <cstdlib>

/// Whether a pixel shows the waveform, in whichever of its tones, and not what lies behind it.
inline bool isWave(const QColor &pixel) {
    const auto distance = [&](const char *key) {
        const QColor colour = QMVelmoraController::colorForKey(key);
        return std::abs(pixel.red() - colour.red()) + std::abs(pixel.green() - colour.green()) +
               std::abs(pixel.blue() - colour.blue());
    };
    return distance("QMWaveformColor") < distance("QMBackgroundColor");
}
