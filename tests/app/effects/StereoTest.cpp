/*
 * The tests check actions that work on whole frames: swapping, inverting and balancing channels,
 * and turning a range round. Small numbered samples show where each value went, and channels lie
 * interleaved, so 1, 2 is the first frame of a stereo sound. Other tests settle which tracks an
 * action accepts and that a batch passes over those it can't change.
 */
#include "app/effects/QMReverseAction.h"
#include "app/effects/QMStereoAction.h"
#include "tests/app/effects/Applying.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(QMStereoAction, MakesChannelsAnew) {
    const std::vector<float> samples = {1, 2, 3, 4, 5, 6};
    const auto made = [&](QMStereoAction::Type type, double balance = 0) {
        // The selection from 1 to 2 holds only the middle frame with the samples 3 and 4, so the
        // frames around it must stay as they are.
        return changed(QMStereoAction(type),
                       type == QMStereoAction::Balance ? QVariantMap{{"balance", balance}} : QVariantMap(),
                       samples, 2, 44100, {1, 2});
    };
    EXPECT_THAT(made(QMStereoAction::SwapChannels), ElementsAre(1, 2, 4, 3, 5, 6));
    EXPECT_THAT(made(QMStereoAction::InvertPhase), ElementsAre(1, 2, -3, -4, 5, 6));
    EXPECT_THAT(made(QMStereoAction::Balance), ElementsAre(1, 2, 3, 4, 5, 6));
    // The left channel is turned down to 3 * 0.5 = 1.5, and half of what it lost is mixed into the
    // right one at equal total weight: 4 * 0.75 + 3 * 0.25 = 3.75. At a balance of 1 the right
    // channel is the mean of both, 3.5.
    EXPECT_THAT(made(QMStereoAction::Balance, 0.5), ElementsAre(1, 2, 1.5, 3.75, 5, 6));
    EXPECT_THAT(made(QMStereoAction::Balance, -0.5), ElementsAre(1, 2, 3.25, 2, 5, 6));
    EXPECT_THAT(made(QMStereoAction::Balance, 1), ElementsAre(1, 2, 0, 3.5, 5, 6));
    EXPECT_THAT(changed(QMStereoAction(QMStereoAction::InvertPhase), {}, samples, 2, 44100, {0, 3, 0b01}),
                ElementsAre(-1, 2, -3, 4, -5, 6));
}

TEST(QMStereoAction, SuitsOnlyWhatHasTwoChannels) {
    const auto suits = [](const QMStandardBatchAction &action, int channels, uint16_t mask = 0xFFFF) {
        return action.canChange(*trackOf(steady(1, 10, channels)), {0, 5, mask});
    };
    for (const auto type : {QMStereoAction::SwapChannels, QMStereoAction::Balance}) {
        EXPECT_TRUE(suits(QMStereoAction(type), 2));
        EXPECT_FALSE(suits(QMStereoAction(type), 1));
        EXPECT_FALSE(suits(QMStereoAction(type), 4));
        // A stereo track is not enough: both of its channels have to be selected.
        EXPECT_FALSE(suits(QMStereoAction(type), 2, 0b01));
    }
    EXPECT_TRUE(suits(QMStereoAction(QMStereoAction::InvertPhase), 4));
    EXPECT_TRUE(suits(QMReverseAction(), 1));
    EXPECT_FALSE(suits(QMReverseAction(), 4));
}

TEST(QMStereoAction, LetsABatchGoOnWithWhatHasOneChannel) {
    const std::vector<float> samples = {1, 2, 3, 4};
    for (const auto type : {QMStereoAction::SwapChannels, QMStereoAction::Balance}) {
        const auto mono = trackOf(dataOf(samples)), stereo = trackOf(dataOf(samples, 2));
        QMStereoAction action(type);
        // A balance of 0 changes nothing, so without this value the stereo track would come out
        // equal and fail the last check.
        if (type == QMStereoAction::Balance)
            action.setSettings(QVariantMap{{"balance", 1.0}});
        // A track that doesn't suit the action counts as done rather than failed, even when it is
        // the only one.
        EXPECT_TRUE(action.perform({{mono}}, *QMTaskController::taskWithName("")));
        EXPECT_TRUE(action.perform({{mono, stereo}}, *QMTaskController::taskWithName("")));
        EXPECT_EQ(floatsOf(*mono), samples);
        EXPECT_NE(floatsOf(*stereo), samples);
    }
}

TEST(QMReverseAction, TurnsTheRangeRound) {
    setSmartEdits(0);
    for (const int channels : {1, 2}) {
        std::vector<int16_t> samples(2'600'000); // enough for parts that are worked on at the same time
        for (size_t i = 0; i < samples.size(); i++)
            samples[i] = int16_t(i * 7);
        // The factor 7 is odd, so the values wrap around the range of 16 bits and repeat only
        // after 65536 samples. Parts that end up in the wrong place therefore show.
        const auto track = trackOf(dataOf(samples, channels));
        const auto frames = samples.size() / size_t(channels);
        QMReverseAction reverse;
        ASSERT_TRUE(apply(reverse, *track, {1000, int64_t(frames)}));
        // Swaps frames from both ends of the range until they meet: frame 1000 with the last one,
        // 1001 with the one before it. Channels keep their order within a frame, and the first
        // 1000 frames stay.
        for (size_t i = 1000; i < frames - 1 - (i - 1000); i++)
            for (size_t channel = 0; channel < size_t(channels); channel++)
                std::swap(samples[i * size_t(channels) + channel],
                          samples[(frames - 1 - (i - 1000)) * size_t(channels) + channel]);
        EXPECT_TRUE(samplesOf(*track) == samples);
    }
}
