#include "framework/dsp/Gauss.h"

#include <array>
#include <cmath>

// The ziggurat algorithm of Marsaglia and Tsang: layers of equal area cover the right half of the bell curve.
// Most numbers lie where the whole height of their layer is below the curve, and need only one
// multiplication.

static constexpr int Layers = 128;
static constexpr double TailStart = 3.442619855899;
static constexpr double Area = 9.91256303526217e-3; ///< of each layer

static double density(double x) { return std::exp(-x * x / 2); }

namespace {

struct Layer {
    float width;      ///< for one step of a 32-bit number
    uint32_t surely;  ///< steps that are below the curve at any height
    double low, high; ///< the values of the curve at the outer and the inner end of the layer
};

std::array<Layer, Layers> makeLayers() {
    std::array<double, Layers + 1> edges{}; // beginning outside; the first layer also contains the tail
    edges[0] = Area / density(TailStart);
    edges[1] = TailStart;
    for (size_t i = 2; i < Layers; i++)
        edges[i] = std::sqrt(-2 * std::log(Area / edges[i - 1] + density(edges[i - 1])));
    std::array<Layer, Layers> layers{};
    for (size_t i = 0; i < Layers; i++)
        layers[i] = {float(std::ldexp(edges[i], -31)), uint32_t(std::ldexp(edges[i + 1] / edges[i], 31)),
                     density(edges[i]), density(edges[i + 1])};
    return layers;
}

} // namespace

static const std::array<Layer, Layers> layers = makeLayers();

/// A counter whose bits are mixed well, so that every seed is equally good.
uint64_t Gauss::bits() {
    uint64_t stirred = _state += 0x9E3779B97F4A7C15;
    stirred = (stirred ^ (stirred >> 30)) * 0xBF58476D1CE4E5B9;
    stirred = (stirred ^ (stirred >> 27)) * 0x94D049BB133111EB;
    return stirred ^ (stirred >> 31);
}

double Gauss::uniform() { return std::ldexp(double((bits() >> 11) + 1), -53); }

float Gauss::next() {
    for (;;) {
        const uint64_t random = bits();
        const size_t index = random % Layers;
        const Layer &layer = layers[index];
        const auto steps = int32_t(random >> 32);
        const float value = float(steps) * layer.width;
        if (uint32_t(std::abs(int64_t(steps))) < layer.surely)
            return value;
        if (index == 0)
            return tail(steps < 0);
        if (layer.low + uniform() * (layer.high - layer.low) < density(value))
            return value;
    }
}

float Gauss::tail(bool negative) {
    double beyond = 0;
    do
        beyond = -std::log(uniform()) / TailStart;
    while (-2 * std::log(uniform()) < beyond * beyond);
    return float(negative ? -TailStart - beyond : TailStart + beyond);
}
