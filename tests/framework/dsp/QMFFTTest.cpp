#include "framework/dsp/QMFFT.h"

#include "tests/framework/dsp/Noise.h"
#include "tests/support/Judge.h"

#include <gtest/gtest.h>

TEST(QMFFT, GivesTheSamplesBack) {
    for (int logSize = QMFFT::LeastLogSize; logSize <= QMFFT::MostLogSize; logSize++) {
        QMFFT transform(logSize);
        const std::vector<float> samples = noise(size_t(transform.size()));
        std::vector<std::complex<float>> bins(size_t(transform.bins()));
        std::vector<float> back(samples.size());
        transform.fft(samples.data(), bins.data());
        transform.ifft(bins.data(), back.data());
        for (size_t i = 0; i < samples.size(); i++)
            ASSERT_NEAR(back[i], samples[i], 1e-5) << "sample " << i << " of " << samples.size();
    }
}

/// Compares all sizes in one run, because numpy takes long to start.
TEST(QMFFT, AgreesWithNumpy) {
    const QString script = "import sys, numpy\n"
                           "samples = numpy.frombuffer(sys.stdin.buffer.read(), 'f4')\n"
                           "for log in range(%1, %2):\n"
                           "    spectrum = numpy.fft.rfft(samples[:1 << log])\n"
                           "    sys.stdout.buffer.write(spectrum.astype('c8').tobytes())";
    const std::vector<float> samples = noise(1 << QMFFT::MostLogSize);
    const QByteArray judged =
        outputOf("/usr/bin/python3", {"-c", script.arg(QMFFT::LeastLogSize).arg(QMFFT::MostLogSize + 1)},
                 {reinterpret_cast<const char *>(samples.data()), qsizetype(samples.size() * sizeof(float))});
    const auto *expected = reinterpret_cast<const std::complex<float> *>(judged.data());
    const auto *end = reinterpret_cast<const std::complex<float> *>(judged.data() + judged.size());
    for (int logSize = QMFFT::LeastLogSize; logSize <= QMFFT::MostLogSize; logSize++) {
        QMFFT transform(logSize);
        ASSERT_LE(transform.bins(), end - expected);
        std::vector<std::complex<float>> bins(size_t(transform.bins()));
        transform.fft(samples.data(), bins.data());
        for (const std::complex<float> bin : bins)
            ASSERT_LT(std::abs(bin - *expected++), 3e-7 * transform.size()) << transform.size();
    }
    EXPECT_EQ(expected, end);
}
