#include "app/equalizers/QMNoiseProfile.h"

#include "framework/dsp/QMBlockTransformer.h"
#include "framework/dsp/WindowFunction.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numeric>

static constexpr int Size = 4096; // the frames of a block at 44.1 kHz

static int sizeAt(double rate) { return QMBlockTransformer::sizeAt(rate, Size); }

QMPowerMeter::QMPowerMeter(double rate) :
    _transform(std::bit_width(unsigned(sizeAt(rate))) - 1),
    _window(blockWindow(WindowFunction::Hann, _transform.size())),
    _samples(_window.size()),
    _bins(size_t(_transform.bins())) {}

/// With this factor, white noise with a level of 0 dB has a power of -34.4 dB.
double QMPowerMeter::scale(int frames, double window) { return 1.5 / (double(frames) * Size * window); }

void QMPowerMeter::measure(const float *samples, QMPowers &powers) {
    applyWindow(_window, samples, _samples.data());
    _transform.fft(_samples.data(), _bins.data());
    const auto scale = float(QMPowerMeter::scale(frames(), 0.375));
    for (size_t i = 0; i < powers.size(); i++)
        powers[i] += scale * std::norm(_bins[i + 1]);
}

double QMPowerMeter::partOf(int64_t frames) const {
    const auto sum = [this](int64_t count) {
        return std::inner_product(_window.begin(), _window.begin() + count, _window.begin(), 0.0);
    };
    return sum(frames) / sum(this->frames());
}

void smooth(QMPowers &powers, int width) {
    const auto count = int(powers.size());
    std::vector<double> sums(powers.size() + 1); // each element is the sum of all previous powers
    std::inclusive_scan(powers.begin(), powers.end(), sums.begin() + 1, std::plus<>(), 0.0);
    const int most = 2 * width + 1;
    const double share = 1.0 / most; // multiplying is faster than dividing
    for (int i = 0; i < count; i++) {
        const int first = std::max(i - width, 0), end = std::min(i + width + 1, count);
        const double sum = sums[size_t(end)] - sums[size_t(first)];
        powers[size_t(i)] = float(end - first == most ? sum * share : sum / (end - first));
    }
}

QMNoiseProfile QMNoiseProfile::withLevels(const std::function<double(double)> &decibels, double rate) {
    constexpr double WhiteNoise = -33.2; // the power of white noise with a level of 0 dB
    QMPowers powers(size_t(sizeAt(rate) / 2));
    for (size_t i = 0; i < powers.size(); i++)
        powers[i] = float(std::pow(10, (decibels(double(i + 1) * rate / sizeAt(rate)) + WhiteNoise) / 10));
    return {std::move(powers), rate};
}

/// Returns the powers at another rate. Frequencies that the profile doesn't have get 0, so that nothing is
/// removed there.
QMPowers QMNoiseProfile::powersAt(double rate) const {
    if (rate == _rate)
        return _powers;
    QMPowers powers(size_t(sizeAt(rate) / 2));
    const double ratio = rate / _rate, step = ratio * double(_powers.size()) / double(powers.size());
    for (size_t i = 0; i < powers.size(); i++) {
        const double place = double(i + 1) * step - 1;
        const auto below = size_t(std::max(place, 0.0));
        if (below + 1 < _powers.size()) {
            const auto share = float(std::max(place, 0.0) - double(below));
            powers[i] = float(ratio) * std::lerp(_powers[below], _powers[below + 1], share);
        }
    }
    return powers;
}
