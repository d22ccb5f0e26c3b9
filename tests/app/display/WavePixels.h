#pragma once

#include "framework/editor/QMVelmoraController.h"

#include <cstdlib>

/// Returns the sum of the differences in red, green and blue.
inline int differenceOf(const QColor &one, const QColor &other) {
    return std::abs(one.red() - other.red()) + std::abs(one.green() - other.green()) +
           std::abs(one.blue() - other.blue());
}

/// Returns whether a pixel shows the waveform, in any of its tones, and not the background.
inline bool isWave(const QColor &pixel) {
    const QColor wave = QMVelmoraController::colorForKey("QMWaveformColor");
    return differenceOf(pixel, wave) * 2 <
           differenceOf(wave, QMVelmoraController::colorForKey("QMBackgroundColor"));
}
