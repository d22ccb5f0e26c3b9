#pragma once

#include "framework/dsp/BlockSpectrum.h"

#include <cstdint>

/// The settings for the columns of a sonogram.
struct SonogramAnalysis {
    int jump = 2;     ///< the highest frequency is half the sample rate divided by this
    int logSize = 10; ///< the spectrum has 2^logSize / 2 frequencies
    WindowFunction window = WindowFunction::Hann;
    int rows = 512;
    double rowsPerTone = 0; ///< rows per semitone; 0 for a linear scale in hertz

    /// Returns the number of frames in a block.
    int64_t frames() const { return int64_t(jump) << logSize; }
    bool operator==(const SonogramAnalysis &) const = default;
};

/// Calculates columns from blocks of sound. Not thread-safe: use one object for each thread.
class SonogramBands {
public:
    explicit SonogramBands(const SonogramAnalysis &analysis);

    /// Adds a block to the column. Each frequency keeps the power of its loudest block.
    void add(const float *samples);
    /// Returns the level of each row in dB, beginning at the top, for all blocks since the last call. A tone
    /// with amplitude 1 has 0 dB.
    std::vector<float> takeColumn();

private:
    /// The range of a row, as positions among the bins.
    struct Band {
        double low, high;
    };
    static std::vector<Band> bandsOf(const SonogramAnalysis &analysis);
    float levelOf(const Band &band) const;

    const std::vector<Band> _bands; ///< one for each row
    BlockSpectrum _spectrum;
    const float _scale;
    std::vector<float> _powers; ///< of the visible bins
    std::vector<float> _levels; ///< of the same bins, in dB
};
