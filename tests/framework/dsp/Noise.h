#pragma once

#include <random>
#include <vector>

/// Returns noise that is the same in each call.
inline std::vector<float> noise(size_t samples) {
    std::minstd_rand random;
    std::vector<float> noise(samples);
    for (float &sample : noise)
        sample = std::uniform_real_distribution<float>(-1, 1)(random);
    return noise;
}
