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

    /// Raises each row to the power of its band in a block. Row 0 is the highest band; a tone of amplitude 1
    /// has the power 1.
    void add(const float *samples, float *rows);

private:
    /// Between two places among the bins.
    struct Band {
        double low, high;
    };
    static std::vector<Band> bandsOf(const SonogramAnalysis &analysis);
    float powerOf(const Band &band) const;

    const std::vector<Band> _bands; ///< a row each
    BlockSpectrum _spectrum;
    std::vector<float> _powers; ///< of the bins that are shown
    const float _scale;
};
