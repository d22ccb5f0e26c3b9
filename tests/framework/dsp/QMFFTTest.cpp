#include "framework/dsp/QMFFT.h"

#include "tests/support/Judge.h"

#include <gtest/gtest.h>
#include <random>
#include <vector>

static std::vector<float> noise(int samples) {
    std::mt19937 random{unsigned(samples)};
    std::vector<float> noise(static_cast<size_t>(samples));
    for (float &sample : noise)
        sample = std::uniform_real_distribution<float>(-1, 1)(random);
    return noise;
}

TEST(QMFFT, GivesTheSamplesBack) {
    for (int logSize = QMFFT::LeastLogSize; logSize <= QMFFT::MostLogSize; logSize++) {
        QMFFT transform(logSize);
        const std::vector<float> samples = noise(transform.size());
        std::vector<std::complex<float>> bins(size_t(transform.bins()));
        std::vector<float> back(samples.size());
        transform.fft(samples.data(), bins.data());
        transform.ifft(bins.data(), back.data());
        for (size_t i = 0; i < samples.size(); i++)
            ASSERT_NEAR(back[i], samples[i], 1e-5) << "sample " << i << " of " << samples.size();
    }
}

TEST(QMFFT, AgreesWithNumpy) {
    const QString script = "import sys, numpy\n"
                           "samples = numpy.frombuffer(sys.stdin.buffer.read(), 'f4')\n"
                           "sys.stdout.buffer.write(numpy.fft.rfft(samples).astype('c8').tobytes())";
    for (int logSize = QMFFT::LeastLogSize; logSize <= QMFFT::MostLogSize; logSize++) {
        QMFFT transform(logSize);
        const std::vector<float> samples = noise(transform.size());
        std::vector<std::complex<float>> bins(size_t(transform.bins()));
        transform.fft(samples.data(), bins.data());
        const QByteArray bytes(reinterpret_cast<const char *>(samples.data()), transform.size() * 4);
        const QByteArray judged = outputOf("/usr/bin/python3", {"-c", script}, bytes);
        ASSERT_EQ(judged.size(), transform.bins() * 8);
        const auto *expected = reinterpret_cast<const std::complex<float> *>(judged.data());
        for (int bin = 0; bin < transform.bins(); bin++)
            ASSERT_LT(std::abs(bins[size_t(bin)] - expected[bin]), 3e-7 * transform.size())
                << "bin " << bin << " of " << transform.size() << " samples";
    }
}
