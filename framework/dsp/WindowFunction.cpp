#include "framework/dsp/WindowFunction.h"

#include <algorithm>
#include <cmath>
#include <numbers>

/// Place is a position from 0 to 1, which are the ends of the window.
static double valueAt(WindowFunction function, double place) {
    const double turn = std::cos(2 * std::numbers::pi * place);
    switch (function) {
    case WindowFunction::Blackman:
        return 0.42 - 0.5 * turn + 0.08 * std::cos(4 * std::numbers::pi * place);
    case WindowFunction::Hamming:
        return 0.5 - 0.46 * turn;
    case WindowFunction::Hann:
    case WindowFunction::Cosine:
        return 0.5 - 0.5 * turn;
    case WindowFunction::Bartlett:
        return 1 - std::abs(2 * place - 1);
    case WindowFunction::Welch:
        return 1 - (2 * place - 1) * (2 * place - 1);
    case WindowFunction::None:
        break;
    }
    return 1;
}

std::vector<float> spectrumWindow(WindowFunction function, int size) {
    std::vector<float> window = blockWindow(function, size - 1);
    window.push_back(float(valueAt(function, 1)));
    return window;
}

std::vector<float> blockWindow(WindowFunction function, int size) {
    std::vector<float> window;
    for (int i = 0; i < size; i++)
        window.push_back(float(valueAt(function, double(i) / size)));
    return window;
}

std::vector<float> sineWindow(int size) {
    std::vector<float> window;
    for (int i = 0; i < size; i++)
        window.push_back(float(std::sin(std::numbers::pi * (i + 0.5) / size)));
    return window;
}

void applyWindow(const std::vector<float> &window, const float *samples, float *within) {
    std::transform(window.begin(), window.end(), samples, within,
                   [](float factor, float sample) { return std::isfinite(sample) ? factor * sample : 0; });
}
