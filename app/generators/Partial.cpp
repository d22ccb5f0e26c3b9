#include "app/generators/Partial.h"

#include <cmath>
#include <complex>
#include <numbers>

static constexpr double Inaudible = 1e-9;

void Partial::addTo(std::span<double> frames, int64_t position, double rate) const {
    const double decay = fade > 0 ? std::exp(-1 / (fade * rate)) : 1;
    const double start = fade > 0 ? level * std::exp(-double(position) / (fade * rate)) : level;
    if (2 * frequency >= rate || std::abs(start) < Inaudible)
        return;
    const double cycles = frequency / rate, first = std::fmod(double(position) * cycles, 1) + phase;
    // A point that moves on a circle or, if the sound fades, on a spiral. Sines would take much longer.
    std::complex<double> point = start * std::polar(1.0, 2 * std::numbers::pi * first);
    const std::complex<double> turn = std::polar(decay, 2 * std::numbers::pi * cycles);
    for (double &frame : frames) {
        frame += point.imag();
        point *= turn;
    }
}
