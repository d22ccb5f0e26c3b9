#pragma once

#include <complex>
#include <memory>

/// The Fourier transform of real samples, and the way back. Each thread has objects of its own.
class QMFFT {
public:
    /// The sizes that it is quick with, as powers of two: 16 to 262,144 samples.
    static constexpr int LeastLogSize = 4, MostLogSize = 18;

    explicit QMFFT(int logSize);
    ~QMFFT();

    int size() const; ///< samples
    int bins() const; ///< size() / 2 + 1: from a steady level up to half the sample rate

    /// Sums that nothing was divided by: a sine that fits in and has the amplitude 1 gives size() / 2.
    void fft(const float *samples, std::complex<float> *bins);
    /// Gives the samples back as they were.
    void ifft(const std::complex<float> *bins, float *samples);

private:
    struct Transform;
    const std::unique_ptr<Transform> _transform;
};
