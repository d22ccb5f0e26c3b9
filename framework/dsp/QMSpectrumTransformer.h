#pragma once

#include "framework/dsp/QMBlockTransformer.h"
#include "framework/dsp/QMFFT.h"

#include <complex>

/// The base of effects that change the strength of frequencies over time. A subclass only has to implement
/// transformSpectra().
class QMSpectrumTransformer : public QMBlockTransformer {
public:
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override;

protected:
    using Spectrum = std::vector<std::complex<float>>;

    using QMBlockTransformer::QMBlockTransformer;

    /// Changes the spectra of a block, one for each channel, with blockSize() / 2 + 1 bins as QMFFT gives
    /// them. The frequency of bin i is i * format().rate / blockSize() hertz.
    virtual void transformSpectra(std::vector<Spectrum> &spectra) = 0;

    std::vector<float> fade(int size) const override;

private:
    void prepare(int channels, int size);

    std::unique_ptr<QMFFT> _transform;
    std::vector<float> _window;
    std::vector<float> _samples; ///< of the current channel, multiplied by the window
    std::vector<Spectrum> _spectra, _originals;
};
