#pragma once

#include <cstdint>
#include <span>

/// One of the sine waves of which a sound consists.
struct Partial {
    double frequency; ///< in Hz; inaudible from half the rate on
    double level;
    double phase = 0; ///< in cycles, at the beginning of the sound
    double fade = 0;  ///< the seconds in which the level falls to 1/e; 0 for a constant level

    /// Adds its samples, from any position of the sound on.
    void addTo(std::span<double> frames, int64_t position, double rate) const;
};
