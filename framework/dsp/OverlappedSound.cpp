/*
 * Each channel has a running sum of pieces, and one more sum holds their fades at the same
 * positions. Taking frames divides the first by the second, so the level doesn't depend on how
 * many pieces overlap. All sums begin at _position, which moves on with each take.
 */
#include "framework/dsp/OverlappedSound.h"

#include <algorithm>

static constexpr float LeastFade = 1e-3F; // the ends of pieces aren't amplified beyond this

static void addTo(std::vector<float> &sum, int64_t position, const std::vector<float> &samples) {
    // With position -3 and 5 samples, 3 are skipped and the other 2 are added from index 0. A
    // piece that lies entirely in the past adds nothing.
    const auto skipped = size_t(std::clamp<int64_t>(-position, 0, int64_t(samples.size())));
    const auto first = size_t(std::max<int64_t>(position, 0));
    if (sum.size() < first + samples.size() - skipped)
        sum.resize(first + samples.size() - skipped);
    for (size_t i = skipped; i < samples.size(); i++)
        sum[first + i - skipped] += samples[i];
}

void OverlappedSound::add(int64_t position, const std::vector<float> &fade,
                          const std::vector<std::vector<float>> &piece) {
    addTo(_fades, position - _position, fade);
    for (size_t channel = 0; channel < _sums.size(); channel++)
        addTo(_sums[channel], position - _position, piece[channel]);
}

void OverlappedSound::take(const platform::AudioBuffers &to, int64_t frames) {
    const auto count = size_t(frames);
    _fades.resize(std::max(_fades.size(), count));
    for (size_t channel = 0; channel < _sums.size(); channel++) {
        std::vector<float> &sum = _sums[channel];
        sum.resize(_fades.size());
        float *samples = to.samples<float>(int(channel));
        // Frames without a piece have the sum 0 and stay silent.
        for (size_t i = 0; i < count; i++)
            samples[i] += sum[i] / std::max(_fades[i], LeastFade);
        sum.erase(sum.begin(), sum.begin() + frames);
    }
    _fades.erase(_fades.begin(), _fades.begin() + frames);
    _position += frames;
}
