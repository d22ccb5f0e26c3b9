#pragma once

#include <cstdint>
#include <vector>

/// Rounds floats to fewer bits, so that they can be converted to integers without further loss.
///
/// Dither turns the rounding error into noise, which is less audible than distortion, and moves most of it to
/// high frequencies. Each channel remembers its last error for this, so use one object for consecutive
/// frames.
class Quantisation {
public:
    struct Settings {
        int depth = 16; ///< at most 24
        bool dither = false;
        bool nilpotent = false; ///< dither doesn't change samples that already fit
    };
    Quantisation(const Settings &settings, int channels);

    /// Changes interleaved frames. Values that aren't a number become 0.
    void apply(float *samples, int64_t frames);

private:
    struct Noise {
        uint64_t random[2]; ///< the state of the random generator
        double error = 0;   ///< of the last sample; the next one compensates for it
    };
    double dither(double rest, Noise &noise) const;

    Settings _settings;
    std::vector<Noise> _noises; ///< one for each channel
};

/// Returns whether floats can be converted to integers of that many bits without loss.
bool fitIntoBits(const float *samples, int64_t count, int bits);
