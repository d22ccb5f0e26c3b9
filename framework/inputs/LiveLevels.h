#pragma once

#include "platform/audio/Devices.h"

#include <array>
#include <atomic>

/// The highest sample of all channels, as it lies from 0.
float highestSample(const platform::AudioBuffers &channels, int64_t frames);

/// How loud live sound is, left and right: measured by the thread that brings it, and seen by others. Each
/// sample counts, however seldom one looks, as long as that is thirty times a second.
class LiveLevels {
public:
    /// The right side of a single channel is the left one.
    void measure(const platform::AudioBuffers &channels, const platform::AudioTurn &turn);

    float level(int side) const; ///< 0 to 25
    bool isClipped(int side) const { return _sides[size_t(side)].isClipped; }
    void resetClipped(int side) { _sides[size_t(side)].isClipped = false; }

private:
    struct Side {
        std::atomic<float> peak = 0; ///< of the last moments
        std::atomic<bool> isClipped = false;
        float last = 0, next = 0; ///< of the moment before, and of the one that goes on
    };

    std::array<Side, 2> _sides;
    std::atomic<platform::AudioTime> _time; ///< of the last turn
    int64_t _frames = 0;                    ///< of the moment that goes on
};
