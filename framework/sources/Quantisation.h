#pragma once

#include <cstdint>
#include <vector>

/// Moves floats to the nearest steps of fewer bits, from where they become integers without further loss.
///
/// Dither makes noise of the error, which is heard less than distortion, and moves most of it to high notes.
/// For that each channel remembers its last error, so that one object gets what follows each other.
class Quantisation {
public:
    struct Settings {
        int depth = 16; ///< at most 24
        bool dither = false;
        bool nilpotent = false; ///< dither leaves alone what lies on a step already
    };
    Quantisation(const Settings &settings, int channels);

    /// Interleaved frames. What is not a number becomes 0.
    void apply(float *samples, int64_t frames);

private:
    struct Noise {
        uint64_t random[2]; ///< the state of the generator
        double error = 0;   ///< of the last sample, to be made good by the next one
    };
    double dither(double rest, Noise &noise) const;

    Settings _settings;
    std::vector<Noise> _noises; ///< of each channel
};

/// Whether floats become integers of so many bits without loss.
bool lieOnSteps(const float *samples, int64_t count, int bits);
