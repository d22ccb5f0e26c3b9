/*
 * Onsets are found coarsely by spectrum and then placed exactly by samples. Every quarter of a
 * block the sound gets a spectrum, summed into bands, and the growth of the bands over two hops is
 * the rise of that hop. A hop whose rise stands out from those around it is an onset, and the
 * samples near it give the frame. The queues of strengths and rises stay between calls of findTo,
 * so each call goes on where the last one stopped.
 */
#include "framework/dsp/OnsetFinder.h"

#include "framework/dsp/QMBlockTransformer.h"
#include "framework/dsp/QMFFT.h"
#include "framework/dsp/WindowFunction.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <complex>

static constexpr int Size = 1024;         // frames in a block at 44.1 and 48 kHz; a hop is a quarter of it
static constexpr int64_t Near = 5;        // an onset has the greatest rise among that many hops on each side
static constexpr double Least = 0.03;     // seconds between two onsets
static constexpr double Compared = 0.002; // seconds before and after an onset

// The zeros in _rises stand for silence before the sound, and _last lies a second before the
// start, so that the first onset is never too close to it.
OnsetFinder::OnsetFinder(double rate) :
    _rate(rate),
    _hop(QMBlockTransformer::sizeAt(rate, Size) / 4),
    _transform(std::make_unique<QMFFT>(std::bit_width(unsigned(4 * _hop)) - 1)),
    _window(blockWindow(WindowFunction::Hann, _transform->size())),
    _around(std::max<int64_t>(std::llround(0.1 * rate / _hop), Near)),
    _rises(size_t(_around)),
    _last(-std::llround(rate)) {
    const double bin = rate / _transform->size();
    int first = 1;
    for (double frequency = 40; frequency < 17000; frequency *= std::exp2(0.25)) {
        const int end = std::min(int(std::lround(frequency * std::exp2(0.25) / bin)), _transform->bins());
        // Low bands can be narrower than a bin. With 1024 frames at 48 kHz a bin has 46.9 Hz, so
        // the first three steps end at bin 1 and give nothing, and the fourth gives the band {1,
        // 2}.
        if (end > first)
            _bands.push_back({first, end});
        first = std::max(first, end);
    }
}

OnsetFinder::~OnsetFinder() = default;

// The last hop judged is less than 3 hops after the place. It needs the rises of _around more
// hops, whose blocks reach 2 hops further, so _around + 5 hops are used and the rest is spare.
int64_t OnsetFinder::framesAhead() const { return (_around + 8) * _hop; }

std::vector<int64_t> OnsetFinder::findTo(int64_t place, const PulledSound &sound) {
    std::vector<int64_t> onsets;
    // exactPlace goes back up to 3 hops, so judging stops only when no later hop can give an onset
    // before the place. Onsets slightly after the place may be returned too.
    for (; (_judged - 3) * _hop < place; _judged++) {
        for (; _measured <= _judged + _around; _measured++)
            _rises.push_back(rise(_measured, sound));
        if (isOnset()) {
            const int64_t onset = exactPlace(_judged, sound);
            if (double(onset - _last) >= Least * _rate) {
                onsets.push_back(onset);
                _last = onset;
            }
        }
        _rises.pop_front();
    }
    return onsets;
}

/// Returns the strength of each band, on the logarithmic scale of hearing.
std::vector<float> OnsetFinder::strengths(int64_t hop, const PulledSound &sound) {
    std::vector<float> samples(_window.size()), powers(size_t(_transform->bins()));
    std::vector<std::complex<float>> bins(powers.size());
    for (int channel = 0; channel < sound.channels(); channel++) {
        applyWindow(_window, sound.at(channel, hop * _hop - 2 * _hop), samples.data());
        _transform->fft(samples.data(), bins.data());
        for (size_t i = 0; i < bins.size(); i++)
            powers[i] += std::norm(bins[i]);
    }
    std::vector<float> strengths;
    for (const auto &[first, end] : _bands) {
        float power = 0;
        for (int i = first; i < end; i++)
            power += powers[size_t(i)];
        strengths.push_back(std::log1p(100 * 4 / float(_transform->size()) * std::sqrt(power)));
    }
    return strengths;
}

/// Returns how much the sound has risen over the last two hops.
double OnsetFinder::rise(int64_t hop, const PulledSound &sound) {
    _strengths.push_back(strengths(hop, sound));
    // Two silent hops precede the first one, so a sound that starts at once counts as a rise.
    if (_strengths.size() < 3)
        _strengths.insert(_strengths.begin(), 3 - _strengths.size(), std::vector<float>(_bands.size()));
    double sum = 0;
    for (size_t i = 0; i < _bands.size(); i++)
        sum += std::max(_strengths.back()[i] - _strengths.front()[i], 0.0F);
    _strengths.pop_front();
    return sum / double(std::max<size_t>(_bands.size(), 1));
}

bool OnsetFinder::isOnset() const {
    const auto rise = _rises.begin() + _around;
    if (*rise < 0.2 || *std::max_element(rise - Near, rise + Near + 1) > *rise)
        return false;
    std::vector<double> all(_rises.begin(), _rises.end());
    const auto middle = all.begin() + _around;
    std::ranges::nth_element(all, middle);
    // The median is the usual rise nearby, so busy passages need stronger onsets: with a median of
    // 0.5, the rise must exceed 1.0.
    return *rise > 1.6 * *middle + 0.2;
}

/// Returns the frame at which the differences between samples grow most, and the last of equal ones.
int64_t OnsetFinder::exactPlace(int64_t hop, const PulledSound &sound) const {
    const int64_t compared = std::llround(Compared * _rate);
    const int64_t first = (hop - 3) * _hop, end = (hop + 2) * _hop, start = first - compared;
    // The sum of all differences before each frame.
    std::vector<double> energy(size_t(end + compared - start) + 1);
    for (size_t i = 1; i < energy.size(); i++) {
        energy[i] = energy[i - 1];
        for (int channel = 0; channel < sound.channels(); channel++) {
            const float *sample = sound.at(channel, start + int64_t(i) - 1);
            energy[i] += std::pow(double(sample[0]) - sample[-1], 2);
        }
    }
    int64_t best = first;
    double most = 0;
    for (int64_t place = first; place < end; place++) {
        const auto at = [&](int64_t position) { return energy[size_t(position - start)]; };
        const double grows = at(place + compared) - 2 * at(place) + at(place - compared);
        // A click at frame p in silence gives equal values for many places up to p, and 0 at p +
        // 1, so the last of them is the click itself. The tolerance keeps rounding errors from
        // deciding between equal values.
        if (grows >= most * (1 - 1e-6)) {
            most = std::max(most, grows);
            best = place;
        }
    }
    return best;
}
