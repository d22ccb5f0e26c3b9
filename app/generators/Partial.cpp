#include "app/generators/Partial.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <complex>
#include <numbers>

static constexpr double Inaudible = 1e-9;

void Partial::addTo(std::span<double> frames, int64_t position, double rate) const {
    constexpr size_t Lanes = 8; // the number of neighbouring frames that are computed at once
    const double decay = fade > 0 ? std::exp(-1 / (fade * rate)) : 1;
    const double start = fade > 0 ? level * std::exp(-double(position) / (fade * rate)) : level;
    if (2 * frequency >= rate || std::abs(start) < Inaudible)
        return;
    const double cycles = frequency / rate, first = std::fmod(double(position) * cycles, 1) + phase;
    std::array<double, Lanes> real{}, imaginary{};
    for (size_t lane = 0; lane < Lanes; lane++) {
        const double angle = 2 * std::numbers::pi * (first + double(lane) * cycles);
        const double size = start * std::pow(decay, lane);
        real[lane] = size * std::cos(angle);
        imaginary[lane] = size * std::sin(angle);
    }
    const auto turn = std::polar(std::pow(decay, Lanes), 2 * std::numbers::pi * Lanes * cycles);
    const double c = turn.real(), s = turn.imag();
    for (size_t i = 0; i < frames.size(); i += Lanes) {
        const size_t count = std::min(Lanes, frames.size() - i);
        for (size_t lane = 0; lane < count; lane++)
            frames[i + lane] += imaginary[lane];
        for (size_t lane = 0; lane < Lanes; lane++) {
            const double x = real[lane], y = imaginary[lane];
            real[lane] = x * c - y * s;
            imaginary[lane] = x * s + y * c;
        }
    }
}
