#include "framework/dsp/BlockSpectrum.h"

#include <algorithm>

BlockSpectrum::BlockSpectrum(int logSize, WindowFunction function) :
    _transform(logSize),
    _window(spectrumWindow(function, _transform.size())),
    _samples(size_t(_transform.size())),
    _bins(size_t(_transform.bins())) {
    for (float &factor : _window)
        factor *= 2 / float(size());
}

const std::vector<std::complex<float>> &BlockSpectrum::of(const float *samples) {
    std::transform(_window.begin(), _window.end(), samples, _samples.begin(), std::multiplies());
    _transform.fft(_samples.data(), _bins.data());
    return _bins;
}
