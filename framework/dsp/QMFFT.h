#pragma once

#include <complex>
#include <memory>

/// The Fourier transform of real samples, and its inverse. Not thread-safe: use one object for each thread.
class QMFFT {
public:
    /// The supported sizes, as powers of two: 16 to 262,144 samples.
    static constexpr int LeastLogSize = 4, MostLogSize = 18;

    explicit QMFFT(int logSize);
    ~QMFFT();

    int size() const; ///< in samples
    int bins() const; ///< returns size() / 2 + 1: the bins from 0 Hz to half the sample rate

    /// Calculates the spectrum without scaling: a sine with amplitude 1 whose periods fit the size has the
    /// magnitude size() / 2.
    void fft(const float *samples, std::complex<float> *bins);
    /// Restores the original samples, with their scale.
    void ifft(const std::complex<float> *bins, float *samples);

private:
    struct Transform;
    const std::unique_ptr<Transform> _transform;
};
