/*
 * Computes the gains of record player curves from their corner frequencies, with the curves for
 * recording as reciprocals of those for playback.
 */
#include "app/equalizers/PhonoCurves.h"

#include <cmath>

static double corner(double frequency, double at) { return 1 + std::pow(frequency / at, 2); }

double phonoCurve(double frequency, double first, double second, double third) {
    return std::sqrt(corner(frequency, second) / (corner(frequency, first) * corner(frequency, third)));
}

double RIAA(double frequency) {
    // The reciprocal of phonoCurve at 1000 Hz.
    constexpr double AtOneKilohertz = 9.897676177086296;
    return AtOneKilohertz * phonoCurve(frequency, 50.05, 500.5, 2122.05);
}

double RIAAi(double frequency) { return 1 / RIAA(frequency); }

// The extra factor is a high-pass, about 0.71 at 20.02 Hz.
double RIAAE(double frequency) { return RIAA(frequency) * std::sqrt(1 - 1 / corner(frequency, 20.02)); }

double RIAAEi(double frequency) { return 1 / RIAAE(frequency); }
