#include "framework/dsp/QMSpectrumTransformer.h"

#include "framework/dsp/WindowFunction.h"

#include <algorithm>
#include <bit>
#include <functional>

/// The same window is also applied before the transform.
std::vector<float> QMSpectrumTransformer::fade(int size) const { return sineWindow(size); }

void QMSpectrumTransformer::prepare(int channels, int size) {
    if (!_transform || _transform->size() != size || _spectra.size() != size_t(channels)) {
        _transform = std::make_unique<QMFFT>(std::bit_width(unsigned(size)) - 1);
        _window = sineWindow(size);
        _samples.resize(size_t(size));
        _spectra.assign(size_t(channels), Spectrum(size_t(_transform->bins())));
    }
}

/// Only the changes made by the effect are transformed back, so samples without changes stay exact.
void QMSpectrumTransformer::transformData(const platform::AudioBuffers &buffers, int64_t &frames) {
    prepare(buffers.count(), int(frames));
    for (int i = 0; i < buffers.count(); i++) {
        applyWindow(_window, buffers.samples<float>(i), _samples.data());
        _transform->fft(_samples.data(), _spectra[size_t(i)].data());
    }
    _originals = _spectra;
    transformSpectra(_spectra);
    for (int i = 0; i < buffers.count(); i++) {
        Spectrum &spectrum = _spectra[size_t(i)];
        std::ranges::transform(spectrum, _originals[size_t(i)], spectrum.begin(), std::minus());
        _transform->ifft(spectrum.data(), _samples.data());
        float *samples = buffers.samples<float>(i);
        std::transform(_samples.begin(), _samples.end(), samples, samples, std::plus());
    }
}
