#pragma once

#include "framework/editor/QMVelmoraController.h"

#include <cstdlib>

/// The sum of what red, green and blue differ by.
inline int differenceOf(const QColor &one, const QColor &other) {
    return std::abs(one.red() - other.red()) + std::abs(one.green() - other.green()) +
           std::abs(one.blue() - other.blue());
}

/// Whether a pixel shows the waveform, in whichever of its tones, and not what lies behind it.
inline bool isWave(const QColor &pixel) {
    const QColor wave = QMVelmoraController::colorForKey("QMWaveformColor");
    return differenceOf(pixel, wave) * 2 <
           differenceOf(wave, QMVelmoraController::colorForKey("QMBackgroundColor"));
}
