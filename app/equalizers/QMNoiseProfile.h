#pragma once

#include "framework/dsp/QMFFT.h"

#include <functional>
#include <memory>
#include <vector>

/// The powers of frequencies, from the lowest up to half the rate, each as far above the one before as that
/// is above 0 Hz. A steady white noise has the same in all of them, at any rate.
using QMPowers = std::vector<float>;

/// Measures stretches of sound at a rate.
class QMPowerMeter {
public:
    explicit QMPowerMeter(double rate);

    /// What makes powers of the squares in a spectrum of so many frames, which were multiplied with a window
    /// whose squares have that mean.
    static double scale(int frames, double window);

    int frames() const { return _transform.size(); } ///< of a stretch
    /// Adds the powers of a stretch.
    void measure(const float *samples, QMPowers &powers);
    /// How much of the power a stretch has that ends early, with silence behind it.
    double partOf(int64_t frames) const;

private:
    QMFFT _transform;
    std::vector<float> _window, _samples;
    std::vector<std::complex<float>> _bins;
};

/// Replaces each power by the mean of those around it, so many on each side.
void smearOut(QMPowers &powers, int width);

/// What a noise is like, in a single channel. It can be taken out of sounds of other rates, too.
class QMNoiseProfile {
public:
    QMNoiseProfile(QMPowers powers, double rate) : _powers(std::move(powers)), _rate(rate) {}

    /// By its level at each frequency in decibels: that of the white noise that is as strong there.
    static QMNoiseProfile withLevels(const std::function<double(double frequency)> &decibels, double rate);

    QMPowers powersAt(double rate) const;

private:
    QMPowers _powers;
    double _rate;
};
