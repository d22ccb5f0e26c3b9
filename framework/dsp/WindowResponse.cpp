#include "framework/dsp/WindowResponse.h"

#include <cmath>
#include <numbers>

using std::numbers::pi;

/// sin(pi x) / (pi x)
static double sinc(double x) { return std::abs(x) < 1e-9 ? 1 : std::sin(pi * x) / (pi * x); }

/// Returns the response of the window a - b cos(2 pi x) + c cos(4 pi x).
static double cosineResponse(double a, double b, double c, double u) {
    return a * sinc(u) + b / 2 * (sinc(u - 1) + sinc(u + 1)) + c / 2 * (sinc(u - 2) + sinc(u + 2));
}

static double welchResponse(double u) {
    const double angle = pi * u;
    if (std::abs(u) < 1e-3)
        return 2.0 / 3;
    return 2 * (std::sin(angle) - angle * std::cos(angle)) / (angle * angle * angle);
}

double windowResponse(WindowFunction function, double distance) {
    switch (function) {
    case WindowFunction::Blackman:
        return cosineResponse(0.42, 0.5, 0.08, distance);
    case WindowFunction::Hamming:
        return cosineResponse(0.5, 0.46, 0, distance);
    case WindowFunction::Hann:
    case WindowFunction::Cosine:
        return cosineResponse(0.5, 0.5, 0, distance);
    case WindowFunction::Bartlett:
        return sinc(distance / 2) * sinc(distance / 2) / 2;
    case WindowFunction::Welch:
        return welchResponse(distance);
    case WindowFunction::None:
        break;
    }
    return sinc(distance);
}

double windowMean(WindowFunction function) { return windowResponse(function, 0); }

/// Returns how much of the measured power is explained by a tone at that distance from the middle bin.
static double explained(double offset, const std::array<double, 5> &magnitudes, WindowFunction function) {
    double product = 0, power = 0;
    for (int i = 0; i < 5; ++i) {
        const double expected = std::abs(windowResponse(function, i - 2 - offset));
        product += expected * magnitudes[size_t(i)];
        power += expected * expected;
    }
    return product * product / power;
}

/// Uses a golden-section search.
FittedTone fitTone(const std::array<double, 5> &magnitudes, WindowFunction function) {
    constexpr double Section = std::numbers::phi - 1;
    double from = -0.6, to = 0.6; // a tone further away has its peak in another bin
    while (to - from > 1e-5) {
        const double left = to - Section * (to - from), right = from + Section * (to - from);
        if (explained(left, magnitudes, function) < explained(right, magnitudes, function))
            from = left;
        else
            to = right;
    }
    const double offset = (from + to) / 2;
    double power = 0;
    for (const double magnitude : magnitudes)
        power += magnitude * magnitude;
    // A peak that is wider than that of a tone, such as noise or a sweep, gets the level of its bin.
    const bool isTone = explained(offset, magnitudes, function) > 0.9 * power;
    return {offset, magnitudes[2] / windowResponse(function, isTone ? offset : 0)};
}
