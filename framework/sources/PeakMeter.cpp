#include "framework/sources/PeakMeter.h"

#include <algorithm>
#include <bit>
#include <cmath>

/// The bits of positive floats are in the same order as their values, so they are compared as integers, many
/// at a time.
static float peakOf(const float *samples, int64_t count) {
    uint32_t highest = 0;
    for (int64_t i = 0; i < count; i++)
        highest = std::max(highest, std::bit_cast<uint32_t>(samples[i]) & 0x7FFFFFFF);
    const auto peak = std::bit_cast<float>(highest);
    return std::isfinite(peak) ? peak : 0;
}

void PeakMeter::start() {
    _peak = 0;
    QMBasicAudioTransformer::start();
}

bool PeakMeter::retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) {
    if (!QMBasicAudioTransformer::retrieveData(buffers, frames))
        return false;
    if (_format.isFloat())
        for (int i = 0; i < buffers.count(); i++)
            note(buffers.samples<float>(i), frames * buffers[i].channels);
    return true;
}

void PeakMeter::note(const float *samples, int64_t count) {
    const float peak = peakOf(samples, count);
    for (float highest = _peak; peak > highest && !_peak.compare_exchange_weak(highest, peak);) {}
}
