#pragma once

#include <random>
#include <vector>

/// Always the same.
inline std::vector<float> noise(size_t samples) {
    std::minstd_rand random;
    std::vector<float> noise(samples);
    for (float &sample : noise)
        sample = std::uniform_real_distribution<float>(-1, 1)(random);
    return noise;
}
