/*
 * Measures peaks in intervals on the thread that brings the sound, and passes them through atomics
 * to readers, who get them on a scale from 0 to 25.
 */
#include "framework/inputs/LiveLevels.h"

#include <algorithm>
#include <cmath>
#include <utility>

using namespace std::chrono_literals;

static constexpr double Moment = 0.035; // in seconds
static constexpr float FullScale = 0.99999F;

float highestSample(const platform::AudioBuffers &channels, int64_t frames) {
    float peak = 0;
    for (int channel = 0; channel < channels.count(); channel++) {
        const auto *samples = channels.samples<const float>(channel);
        for (int64_t i = 0; i < frames; i++)
            peak = std::max(peak, std::abs(samples[i]));
    }
    return peak;
}

void LiveLevels::measure(const platform::AudioBuffers &channels, const platform::AudioTurn &turn) {
    _frames += turn.frames;
    const bool isOver = double(_frames) >= Moment * turn.rate;
    for (int i = 0; i < 2; i++) {
        Side &side = _sides[size_t(i)];
        // With one channel, the index is limited to 0 for both sides.
        const float peak = highestSample(channels.part(std::min(i, channels.count() - 1), 1), turn.frames);
        if (peak > FullScale)
            side.isClipped = true;
        side.next = std::max(side.next, peak);
        // Includes the previous interval, so a peak outlasts the end of its own. At 48 kHz an
        // interval ends with the turn that reaches 1680 frames.
        side.peak = std::max(side.last, side.next);
        if (isOver)
            side.last = std::exchange(side.next, 0);
    }
    if (isOver)
        _frames = 0;
    _time = platform::Devices::shared().now();
}

float LiveLevels::level(int side) const {
    if (platform::Devices::shared().now() - _time.load() > 500ms) // the device is gone, or hangs
        return 0;
    // The root raises quiet sound: a peak of 0.25 gives 12.5, and 1 or more gives 25.
    return std::min(25.0F, 25 * std::sqrt(_sides[size_t(side)].peak));
}
