#pragma once

#include "framework/dsp/QMFFT.h"
#include "framework/dsp/WindowFunction.h"

#include <vector>

/// Calculates spectra of single blocks, through a window function. Without one, a sine with amplitude 1 whose
/// periods fit the block has the magnitude 1. Not thread-safe: use one object for each thread.
class BlockSpectrum {
public:
    BlockSpectrum(int logSize, WindowFunction function);

    int size() const { return _transform.size(); } ///< samples of a block
    int bins() const { return _transform.bins(); }

    /// Returns a spectrum that is valid until the next call.
    const std::vector<std::complex<float>> &of(const float *samples);

private:
    QMFFT _transform;
    std::vector<float> _window; ///< includes the scale
    std::vector<float> _samples;
    std::vector<std::complex<float>> _bins;
};
