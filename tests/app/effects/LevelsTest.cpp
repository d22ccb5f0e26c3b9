/*
 * The tests check the gain that amplifying and normalizing apply, on samples simple enough to give
 * the expected result by arithmetic. Amplifying takes its factor from the settings and can fade to
 * it and back. Normalizing first measures the peak or the power of the selection and derives the
 * factor from that, for all channels together or for each alone.
 */
#include "app/effects/QMAmplifyAction.h"
#include "app/effects/QMNormalizeAction.h"
#include "tests/app/effects/Applying.h"

#include <algorithm>
#include <gmock/gmock.h>
#include <numbers>

using testing::Each;
using testing::ElementsAre;
using testing::FloatNear;

TEST(QMAmplifyAction, ReachesItsLevelFrameByFrame) {
    const QVariantMap linear = {{"level", 2.0}, {"fading", 1}, {"duration", 4 / 44100.0}};
    // The level rises over frames 0 to 3 as 1, 1.25, 1.5, 1.75 and falls over frames 97 to 99 as
    // 1.75, 1.5, 1.25. The ramps are not mirror images, as only the first one contains the 1.
    std::vector<float> expected(100, 2);
    for (const size_t i : {0, 1, 2, 3})
        expected[i] = 1 + float(i) / 4;
    for (const size_t i : {1, 2, 3})
        expected[100 - i] = 1 + float(i) / 4;
    EXPECT_EQ(changed(QMAmplifyAction(), linear, std::vector<float>(100, 1)), expected);
    // With five frames the two ramps overlap and the lower one counts: frame 2 has 1.5 from the
    // rise, frame 3 has 1.5 from the fall, and the level 2 is never reached.
    EXPECT_THAT(changed(QMAmplifyAction(), linear, std::vector<float>(5, 1)),
                ElementsAre(1, 1.25, 1.5, 1.5, 1.25))
        << "turns back where there is no room";

    QVariantMap smooth = linear;
    smooth["type"] = 1;
    // The smooth curve is (1 - cos(pi * x)) / 2. A quarter of the way it gives 0.146447, where the
    // straight one gives 0.25.
    EXPECT_NEAR(changed(QMAmplifyAction(), smooth, std::vector<float>(100, 1))[1], 1.146447, 1e-6);
    EXPECT_THAT(changed(QMAmplifyAction(), {{"level", 2.0}}, std::vector<float>(3, 1)), Each(2));
    EXPECT_THAT(changed(QMAmplifyAction(), {{"level", 2.0}, {"fading", 1}, {"duration", 0.0}},
                        std::vector<float>(3, 1)),
                ElementsAre(1, 2, 2));
}

TEST(QMNormalizeAction, BringsPeaksToTheLevel) {
    std::vector<float> samples(400'000); // long enough that most of it needn't be read
    for (size_t i = 0; i < samples.size(); i++)
        samples[i] = i % 2 ? 0.125F : -0.25F;
    // The samples alternate between two channels, so this odd index is frame 105000 of the second
    // channel, and the even one below is frame 195000 of the first.
    samples[210'001] = -0.25001F; // louder by less than a step of 16 bits
    samples[390'000] = 0.5F;
    const auto peaks = [&](const QVariantMap &settings, const QMSoundSelection &selected = {}) {
        const std::vector<float> louder = changed(QMNormalizeAction(), settings, samples, 2, 44100, selected);
        std::pair<float, float> peaks;
        for (size_t i = 0; i < louder.size(); i += 2) {
            peaks.first = std::max(peaks.first, std::abs(louder[i]));
            peaks.second = std::max(peaks.second, std::abs(louder[i + 1]));
        }
        return peaks;
    };
    // The common factor is 1 / 0.5 = 2, set by the louder first channel, so the second one only
    // gets to 2 * 0.25001.
    EXPECT_EQ(peaks({{"level", 1.0}}), std::pair(1.0F, 0.50002F));
    EXPECT_EQ(peaks({{"level", 0.25}, {"indep", true}}), std::pair(0.25F, 0.25F));
    // The mask 0b10 selects the second channel alone, so the first keeps its peak of 0.5.
    EXPECT_EQ(peaks({{"level", 1.0}}, {0, 200'000, 0b10}), std::pair(0.5F, 1.0F));
    EXPECT_EQ(peaks({{"level", 1.0}, {"indep", true}}, {0, 190'000}).second, 1.0F);
}

/// The measured power doesn't depend on the rate, length or number of channels of a steady sound.
TEST(QMNormalizeAction, MeasuresPower) {
    for (const double rate : {8000.0, 44100.0, 96000.0, 192000.0}) {
        for (const double seconds : {0.01, 0.15, 0.25, 3.0}) {
            for (const int channels : {1, 2}) {
                std::vector<float> tone(size_t(rate * seconds) * size_t(channels));
                for (size_t i = 0; i < tone.size(); i++)
                    tone[i] =
                        0.1F *
                        float(std::sin(double(i / size_t(channels)) * 2 * std::numbers::pi * 400 / rate));
                const std::vector<float> louder =
                    changed(QMNormalizeAction(), {{"ref", 1}, {"level", 0.5}}, tone, channels, rate);
                // A sine with an RMS level of 0.5 has its peak at 0.5 times the root of 2, about
                // 0.707.
                EXPECT_NEAR(*std::ranges::max_element(louder), 0.5 * std::numbers::sqrt2, 0.002)
                    << rate << " " << seconds << " " << channels;
            }
        }
    }
}

TEST(QMNormalizeAction, LeavesSilenceAndWhatIsBesideIt) {
    std::vector<float> samples(10'000, 0.5F);
    std::fill_n(samples.begin() + 2000, 6000, 0.0F);
    const auto track = trackOf(dataOf(samples));
    setSmartEdits(20);
    QMNormalizeAction normalize;
    // The peak of the selection is 0, for which no factor exists. The action still has to succeed,
    // and the loud frames next to the selection must stay exact even with smart edits on.
    ASSERT_TRUE(apply(normalize, *track, {2000, 8000}));
    EXPECT_EQ(floatsOf(*track), samples);
}
