#include "framework/dsp/Interpolation.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <limits>
#include <vector>

static std::vector<float> tone(int64_t frames) {
    std::vector<float> samples;
    for (int64_t i = 0; i < frames; i++)
        samples.push_back(float(0.3 * std::sin(double(i) / 20) + 0.1 * std::sin(double(i) / 4)));
    return samples;
}

TEST(Interpolation, RebuildsWhatIsMissing) {
    constexpr int64_t Gap = 200;
    const std::vector<float> whole = tone(10'000);
    for (const int64_t start : {0, 5, 100, 1000, 5000, 9500, 9795, 9800}) {
        SCOPED_TRACE(start);
        std::vector<float> samples = whole;
        std::fill_n(&samples[size_t(start)], Gap, std::numeric_limits<float>::quiet_NaN());
        ASSERT_TRUE(interpolate(samples, start, start + Gap));
        for (int64_t i = 0; i < int64_t(whole.size()); i++) {
            const bool isNew = start <= i && i < start + Gap;
            ASSERT_NEAR(samples[size_t(i)], whole[size_t(i)], isNew ? 0.02 : 0) << i;
        }
    }
}

TEST(Interpolation, CopiesNoClickThatIsNear) {
    constexpr int64_t Start = 5000, Gap = 100;
    const std::vector<float> whole = tone(10'000);
    for (int64_t distance = 130; distance < 900; distance += 20) {
        std::vector<float> samples = whole;
        for (const int64_t click : {Start - distance, Start + Gap + distance})
            for (int64_t i = 0; i < 6; i++)
                samples[size_t(click + i)] += i % 2 ? 0.3F : -0.3F;
        std::fill_n(&samples[size_t(Start)], Gap, 0.0F);
        ASSERT_TRUE(interpolate(samples, Start, Start + Gap));
        for (int64_t i = Start; i < Start + Gap; i++)
            ASSERT_NEAR(samples[size_t(i)], whole[size_t(i)], 0.05) << distance;
    }
}

TEST(Interpolation, GoesOnWithANoteThatHasJustBegun) {
    constexpr int64_t Start = 5000, Gap = 200;
    for (const int64_t since : {150, 300, 600}) {
        std::vector<float> whole = tone(10'000);
        std::fill_n(whole.begin(), Start - since, 0.0F);
        for (const bool ends : {false, true}) {
            SCOPED_TRACE(testing::Message() << since << (ends ? " before its end" : " behind its start"));
            std::vector<float> samples = whole;
            std::fill_n(&samples[size_t(Start)], Gap, 0.9F);
            ASSERT_TRUE(interpolate(samples, Start, Start + Gap));
            for (int64_t i = Start; i < Start + Gap; i++)
                ASSERT_NEAR(samples[size_t(i)], whole[size_t(i)], 0.05) << i;
            std::ranges::reverse(whole);
            std::rotate(whole.begin(), whole.end() - Gap, whole.end()); // moves the gap back to its place
        }
    }
}

TEST(Interpolation, NeedsSomeSound) {
    constexpr int64_t Gap = 100;
    const int64_t least = interpolationContext(Gap) + Gap;
    for (const int64_t start : {int64_t(0), int64_t(70), least / 2, least - Gap}) {
        std::vector<float> samples(size_t(least), 0.25F);
        std::fill_n(&samples[size_t(start)], Gap, 1.0F);
        EXPECT_TRUE(interpolate(samples, start, start + Gap));
        EXPECT_EQ(samples, std::vector<float>(size_t(least), 0.25F)) << start;
        samples.resize(size_t(least) - 1);
        EXPECT_FALSE(
            interpolate(samples, std::min(start, least - 1 - Gap), std::min(start + Gap, least - 1)));
    }
}
