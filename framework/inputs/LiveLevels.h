#pragma once

#include "platform/audio/Devices.h"

#include <array>
#include <atomic>

/// Returns the highest absolute value among the samples of all channels.
float highestSample(const platform::AudioBuffers &channels, int64_t frames);

/// Measures the levels of live sound, left and right. The thread that brings the sound measures, and others
/// read. No peak is missed if the levels are read thirty times a second.
class LiveLevels {
public:
    /// For a single channel, both sides are the same.
    void measure(const platform::AudioBuffers &channels, const platform::AudioTurn &turn);

    float level(int side) const; ///< returns 0 to 25
    bool isClipped(int side) const { return _sides[size_t(side)].isClipped; }
    void resetClipped(int side) { _sides[size_t(side)].isClipped = false; }

private:
    struct Side {
        std::atomic<float> peak = 0; ///< of the last moments
        std::atomic<bool> isClipped = false;
        float last = 0, next = 0; ///< peaks of the previous interval and of the current one
    };

    std::array<Side, 2> _sides;
    std::atomic<platform::AudioTime> _time; ///< of the last turn
    int64_t _frames = 0;                    ///< in the current interval
};
