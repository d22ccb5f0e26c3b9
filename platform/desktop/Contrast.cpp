#include "platform/desktop/Contrast.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace platform {

/// Returns the linear light of a colour component. The table is for waveforms, which call this in each frame.
static double light(int part) {
    static const auto lights = [] {
        std::array<double, 256> lights = {};
        for (size_t i = 0; i < lights.size(); i++)
            lights[i] = i <= 10 ? double(i) / 255 / 12.92 : std::pow((double(i) / 255 + 0.055) / 1.055, 2.4);
        return lights;
    }();
    return lights[size_t(part)];
}

/// Returns the luminance as the eye perceives it.
static double luminance(QRgb colour) {
    return 0.2126 * light(qRed(colour)) + 0.7152 * light(qGreen(colour)) + 0.0722 * light(qBlue(colour));
}

double contrast(QRgb a, QRgb b) {
    const auto [darker, lighter] = std::minmax({luminance(a), luminance(b)});
    return (lighter + 0.05) / (darker + 0.05);
}

QRgb over(QRgb under, const QColor &colour, double strength) {
    const double part = colour.alphaF() * strength;
    const auto mix = [part](int a, int b) { return int(std::lround(a + (b - a) * part)); };
    return qRgb(mix(qRed(under), colour.red()), mix(qGreen(under), colour.green()),
                mix(qBlue(under), colour.blue()));
}

} // namespace platform
