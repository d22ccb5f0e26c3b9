/*
 * Compares the measured statistics with a plain sum over all samples, and then tries two special
 * cases: one clipped sample far into a long sound, and selections of frames and channels. Powers
 * are measured in windows that overlap by half, so the tests give the length of half a window. The
 * results come back as one entry for each measured channel.
 */
#include "app/analysis/Statistics.h"

#include "framework/services/QMTaskController.h"
#include "tests/support/Samples.h"

#include <gtest/gtest.h>
#include <random>

using Found = std::vector<ChannelStatistics>;

static Found measure(const QMSoundData &data, const QMSoundSelection &selection, int64_t halfWindow) {
    return statisticsOf(data, selection, halfWindow, *std::make_shared<QMTaskController>()).value();
}

/// Returns the statistics, worked out in the simplest way: one sample after the other.
static ChannelStatistics expected(const std::vector<float> &samples, size_t half) {
    ChannelStatistics found;
    std::vector<double> squares;
    double sum = 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        found.min = std::min(found.min, samples[i]);
        found.max = std::max(found.max, samples[i]);
        found.sum += double(samples[i]);
        found.clipped += std::abs(samples[i]) > 0.9999f;
        sum += double(samples[i]) * double(samples[i]);
        // A rest that is shorter than half a window counts for the sums above, but not for the
        // powers.
        if ((i + 1) % half == 0)
            squares.push_back(std::exchange(sum, 0) / double(half));
    }
    // Two neighbouring halves make a window, so n halves give n - 1 windows. For 4000 frames and
    // halves of 220, that is 18 halves and 17 windows.
    for (size_t i = 1; i < squares.size(); ++i) {
        const double power = (squares[i - 1] + squares[i]) / 2;
        found.leastPower = std::min(found.leastPower, power);
        found.mostPower = std::max(found.mostPower, power);
        found.sumOfPowers += power;
        ++found.windows;
    }
    found.frames = int64_t(samples.size());
    return found;
}

/// Long sounds are measured in several parts at the same time.
TEST(Statistics, AgreesWithADirectSum) {
    constexpr size_t Long = 9'500'123;
    std::minstd_rand random;
    // The range isn't centred on zero, so there is an offset to find, and its upper end goes
    // beyond full scale, so some samples clip. The generator has its standard seed and gives the
    // same noise in each run.
    std::uniform_real_distribution<float> noise(-0.9f, 1.1f);
    std::vector<float> samples(Long);
    for (size_t i = 0; i < Long; ++i)
        samples[i] = noise(random) * float(i % 100'000) / 100'000;
    const struct {
        size_t half, frames;
    } cases[] = {{1, 100'001}, {7, 100'001}, {220, 4000}, {4410, Long}, {5'000'000, Long}};
    for (const auto &[half, frames] : cases) {
        const ChannelStatistics found = measure(dataOf(samples), {0, int64_t(frames)}, int64_t(half))[0];
        const ChannelStatistics right = expected({samples.begin(), samples.begin() + int64_t(frames)}, half);
        EXPECT_EQ(found.min, right.min);
        EXPECT_EQ(found.max, right.max);
        EXPECT_EQ(found.clipped, right.clipped);
        EXPECT_EQ(found.frames, right.frames);
        EXPECT_NEAR(found.offset(), right.offset(), 1e-7);
        ASSERT_EQ(found.windows, right.windows) << half;
        // With halves of 5000000 frames only one fits into the sound, so there is no window and no
        // power to compare.
        if (right.windows == 0)
            continue;
        EXPECT_NEAR(found.leastPower / right.leastPower, 1, 1e-5) << half;
        EXPECT_NEAR(found.mostPower / right.mostPower, 1, 1e-5) << half;
        EXPECT_NEAR(found.power() / right.power(), 1, 1e-5) << half;
    }
}

TEST(Statistics, FindsOneClippedSampleInALongSound) {
    QMSoundData quiet = steady(1000, 1 << 20);
    // Five doublings of 2^20 frames give 2^25, about 33.5 million, with the clipped sample right
    // behind them.
    for (int i = 0; i < 5; ++i)
        quiet = quiet.joined(quiet);
    const QMSoundData loud = steady(-32768, 1);
    const Found found = measure(quiet.joined(loud).joined(steady(1000, 12'345)), {}, 4410);
    EXPECT_EQ(found[0].clipped, 1);
    EXPECT_EQ(found[0].min, -1);
}

TEST(Statistics, MeasuresTheSelectedChannelsAlone) {
    // The samples alternate between the channels: 100, 200, 300 on the left and -8000, -16384,
    // 8000 on the right. The first two frames leave out the 300, so the left maximum is 200.
    const QMSoundData data = dataOf<int16_t>({100, -8000, 200, -16384, 300, 8000}, 2);
    const Found both = measure(data, {0, 2}, 1);
    ASSERT_EQ(both.size(), 2u);
    EXPECT_EQ(both[0].max * 32768, 200);
    EXPECT_EQ(both[1].min, -0.5f);
    EXPECT_EQ(both[0].windows, 1);
    // The third value, 2, selects the right channel alone, so there is one entry. Its frames 1 and
    // 2 hold -16384 and 8000, and the minimum is -16384 / 32768 = -0.5.
    const Found right = measure(data, {1, 3, 2}, 1);
    ASSERT_EQ(right.size(), 1u);
    EXPECT_EQ(right[0].min, -0.5f);
    EXPECT_EQ(right[0].frames, 2);
}
