#pragma once

#include <cstdint>
#include <span>

/// A sine wave of a sound that has several.
struct Partial {
    double frequency; ///< Hz; from half the rate on there is nothing to hear
    double level;
    double phase = 0; ///< in cycles, where the sound begins
    double fade = 0;  ///< seconds in which it falls to 1/e; 0: it stays as it is

    /// Adds its frames from any one on.
    void addTo(std::span<double> frames, int64_t position, double rate) const;
};
