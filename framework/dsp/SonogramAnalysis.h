#pragma once

#include "framework/dsp/BlockSpectrum.h"

#include <cstdint>

/// How the columns of a sonogram are made.
struct SonogramAnalysis {
    int jump = 2;     ///< the highest frequency is half the sample rate divided by this
    int logSize = 10; ///< 2^logSize / 2 frequencies are told apart
    WindowFunction window = WindowFunction::Hann;
    int rows = 512;
    double rowsPerTone = 0; ///< semitones of equal height; 0: hertz of equal height

    /// That a block takes.
    int64_t frames() const { return int64_t(jump) << logSize; }
    bool operator==(const SonogramAnalysis &) const = default;
};

/// Makes columns of blocks of sound. Each thread has objects of its own.
class SonogramBands {
public:
    explicit SonogramBands(const SonogramAnalysis &analysis);

    /// A frequency keeps the power of the loudest block.
    void add(const float *samples);
    /// The level of each row in dB, from the top, of all blocks since the last call. A tone of amplitude 1
    /// has 0 dB.
    std::vector<float> takeColumn();

private:
    /// Between two places among the bins.
    struct Band {
        double low, high;
    };
    static std::vector<Band> bandsOf(const SonogramAnalysis &analysis);
    float levelOf(const Band &band) const;

    const std::vector<Band> _bands; ///< a row each
    BlockSpectrum _spectrum;
    const float _scale;
    std::vector<float> _powers; ///< of the bins that are shown
    std::vector<float> _levels; ///< of the same, in dB
};
