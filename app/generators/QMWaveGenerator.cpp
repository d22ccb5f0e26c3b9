#include "app/generators/QMWaveGenerator.h"

#include "app/generators/Partial.h"

#include <cmath>

QMWave::QMWave(const QVariantMap &settings) :
    shape(Shape(settings["type"].toInt())),
    frequency(settings["frequency"].toDouble()),
    level(settings["amplitude"].toDouble() / 100) {}

/// Returns the value at a position in the cycle, from 0 to 1.
static double valueAt(QMWave::Shape shape, double place) {
    switch (shape) {
    case QMWave::Square:
        return place < 0.5 ? 1 : -1;
    case QMWave::Triangle:
        return place < 0.5 ? 4 * place - 1 : 3 - 4 * place;
    default:
        return 2 * place - 1;
    }
}

void QMWave::fill(std::span<float> frames, int64_t position, double rate) const {
    if (shape == Sine) {
        std::vector<double> wave(frames.size());
        Partial{frequency, level}.addTo(wave, position, rate);
        std::ranges::copy(wave, frames.begin());
        return;
    }
    const double cycles = frequency / rate;
    double place = std::fmod(double(position) * cycles, 1);
    for (float &frame : frames) {
        frame = float(level * valueAt(shape, place));
        place += cycles;
        place -= std::floor(place);
    }
}
