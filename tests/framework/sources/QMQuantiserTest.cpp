/*
 * Checks how samples are rounded to the steps of a bit depth, with and without dither. At a depth
 * of 16 a step is 2^-15, and at 8 it is 2^-7. The results stay floats, so they can be compared
 * with exact multiples of a step. Dither is random, so it is judged by its mean and by how
 * neighbouring samples differ.
 */
#include "framework/sources/QMQuantiser.h"

#include "tests/framework/sources/ListSource.h"
#include "tests/framework/sources/Pulling.h"

#include <cmath>
#include <gmock/gmock.h>
#include <limits>

using testing::ElementsAre;

// The samples are interleaved stereo, so their number has to be even.
static std::vector<float> quantised(const std::vector<float> &samples, int depth, bool dither = false,
                                    bool nilpotent = false) {
    QMQuantiser quantiser(std::make_shared<ListSource>(samples, 2));
    quantiser.setDepth(depth);
    quantiser.setDither(dither);
    quantiser.setNilpotent(nilpotent);
    quantiser.start();
    return pullSamples(quantiser, 20'000);
}

TEST(QMQuantiser, TakesTheNearestStep) {
    // A quarter of a step above 0.5 goes down, and half a step goes up. The highest step is 32767,
    // so 1 and 3 both end at 1 - 2^-15, while -1 is a step of its own. What is not a number
    // becomes silence.
    EXPECT_THAT(
        quantised({0.5F + 0x1p-17F, 0.5F + 0x1p-16F, 1, -1, 3, std::numeric_limits<float>::quiet_NaN()}, 16),
        ElementsAre(0.5F, 0.5F + 0x1p-15F, 1 - 0x1p-15F, -1, 1 - 0x1p-15F, 0));
}

TEST(QMQuantiser, OnlyTakesFloats) {
    QMQuantiser quantiser(std::make_shared<ListSource>(std::vector<float>(4), 2));
    const auto floats = quantiser.format();
    EXPECT_FALSE(quantiser.setFormat(platform::StreamDescription::interleaved(44100, 2, 16)));
    EXPECT_EQ(quantiser.format(), floats);
}

TEST(QMQuantiser, LeavesStepsAloneWhenNilpotent) {
    std::vector<float> samples;
    // All 65536 steps of 16 bits, each of which a float holds exactly.
    for (int step = -32768; step < 32768; step++)
        samples.push_back(float(step) * 0x1p-15F);
    EXPECT_TRUE(quantised(samples, 16, true, true) == samples);
    EXPECT_FALSE(quantised(samples, 16, true, false) == samples);
    std::vector<float> mended = samples;
    // These samples lie between two steps, so they do get dither. From index 2000 on, the samples
    // are steps again and must come out untouched, without any error carried over from before.
    std::fill_n(&mended[1000], 1000, 0.3F * 0x1p-15F);
    const std::vector<float> result = quantised(mended, 16, true, true);
    EXPECT_TRUE(std::equal(&samples[2000], samples.data() + samples.size(), &result[2000]));
}

/// Without dither, a quarter of a step would vanish. With dither, its mean is kept, and the added noise is
/// stronger from sample to sample than over longer times.
TEST(QMQuantiser, KeepsSoundsBelowAStep) {
    constexpr double Step = 1.0 / 128;
    const std::vector<float> samples(400'000, float(Step / 4));
    EXPECT_EQ(quantised(samples, 8), std::vector<float>(samples.size()));
    for (const bool nilpotent : {true, false}) {
        const std::vector<float> result = quantised(samples, 8, true, nilpotent);
        // For noise without any relation between samples, both sums would be about equal. Noise
        // that is stronger at high frequencies changes sign more often, which makes differences
        // larger and sums smaller.
        double sum = 0, fast = 0, slow = 0;
        for (size_t i = 2; i < result.size(); i++) {
            EXPECT_EQ(std::remainder(result[i], Step), 0);
            sum += result[i];
            fast += std::pow(result[i] - result[i - 2], 2); // two samples before is the same channel
            // Twice the mean, 2 * Step / 4, is taken away, so that only the noise is left.
            slow += std::pow(result[i] + result[i - 2] - Step / 2, 2);
        }
        EXPECT_NEAR(sum / double(result.size()), Step / 4, Step / 200);
        EXPECT_GT(fast, 1.5 * slow);
    }
}
