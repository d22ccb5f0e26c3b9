#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

/// Returns a sample of the noise. Each frame has another one, which 16 bits can hold.
inline float noise(int channel, int64_t frame) {
    auto value = uint64_t(frame) * 2 + uint64_t(channel) + 1;
    value = (value ^ (value >> 31)) * 0x9E3779B97F4A7C15;
    return float(int16_t(value >> 48)) / 32768;
}

/// Returns the frame of the noise at which a recording of a channel begins, after any silence, or -1 if a
/// sample differs from the noise.
inline int64_t beginOfNoise(std::vector<float> samples, int channel) {
    samples.erase(samples.begin(), std::ranges::find_if(samples, [](float sample) { return sample != 0; }));
    for (int64_t begin = 0; begin < 10'000'000; begin++) {
        size_t i = 0;
        while (i < samples.size() && samples[i] == noise(channel, begin + int64_t(i)))
            i++;
        if (i == samples.size())
            return begin;
    }
    return -1;
}
