#pragma once

#include "framework/dsp/QMFFT.h"
#include "framework/dsp/WindowFunction.h"

#include <vector>

/// Spectra of single blocks, through a window. Without one, a sine that fits in and has the amplitude 1 gives
/// 1. Each thread has objects of its own.
class BlockSpectrum {
public:
    BlockSpectrum(int logSize, WindowFunction function);

    int size() const { return _transform.size(); } ///< samples of a block
    int bins() const { return _transform.bins(); }

    /// Holds until the next call.
    const std::vector<std::complex<float>> &of(const float *samples);

private:
    QMFFT _transform;
    std::vector<float> _window; ///< scaled
    std::vector<float> _samples;
    std::vector<std::complex<float>> _bins;
};
