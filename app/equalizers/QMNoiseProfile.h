#pragma once

#include "framework/dsp/QMFFT.h"

#include <functional>
#include <memory>
#include <vector>

/// The powers of frequencies at equal distances, from the lowest one above 0 Hz up to half the rate. Steady
/// white noise has the same power at all of them, whatever the rate.
using QMPowers = std::vector<float>;

/// Measures blocks of sound with a given rate.
class QMPowerMeter {
public:
    explicit QMPowerMeter(double rate);

    /// Returns the factor that converts squares of a spectrum to powers. `frames` is the size of the
    /// spectrum's blocks, and `window` is the mean square of their window function.
    static double scale(int frames, double window);

    int frames() const { return _transform.size(); } ///< the length of a block
    /// Adds the powers of a block.
    void measure(const float *samples, QMPowers &powers);
    /// Returns the share of the power in a block that ends after this many frames, followed by silence.
    double partOf(int64_t frames) const;

private:
    QMFFT _transform;
    std::vector<float> _window, _samples;
    std::vector<std::complex<float>> _bins;
};

/// Replaces each power by the mean of itself and of `width` neighbours on each side.
void smooth(QMPowers &powers, int width);

/// The characteristics of a noise in a single channel. It can be removed from sounds with other rates, too.
class QMNoiseProfile {
public:
    QMNoiseProfile(QMPowers powers, double rate) : _powers(std::move(powers)), _rate(rate) {}

    /// Creates a profile from a level in decibels for each frequency. The level is that of white noise with
    /// the same power.
    static QMNoiseProfile withLevels(const std::function<double(double frequency)> &decibels, double rate);

    QMPowers powersAt(double rate) const;

private:
    QMPowers _powers;
    double _rate;
};
