#include "framework/effects/ApplyToTrack.h"
#include "framework/effects/QMAmplifyEffect.h"
#include "framework/effects/QMFadingsEffect.h"
#include "framework/services/QMTaskController.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/Samples.h"

#include <gtest/gtest.h>

static platform::Result<> change(QMEffectSource &effect, QMTrack &track) {
    const QMSoundSelection range = track.selectionForEffect(track.sound()->selection());
    return applyToTrack(effect, track, range, *QMTaskController::taskWithName(""));
}

TEST(QMFadingsEffect, FadesBothEndsOfWhatItIsAppliedTo) {
    platform::UserDefaults::standard().setValue("QMSmartEdit", false);
    const auto track = trackOf(steady(10'000, 1000));
    track->sound()->setSelection({100, 900});
    const auto fading = std::make_shared<QMFadingsEffect>(QMFadingsEffect::Linear);
    fading->setTotalLength(800);
    fading->setInLength(100);
    fading->setOutLength(200);
    ASSERT_TRUE(change(*fading, *track));
    const std::vector<int16_t> samples = samplesOf(*track);
    ASSERT_EQ(samples.size(), 1000U);
    const struct {
        size_t frame;
        int sample;
    } cases[] = {{99, 10'000},  {100, 0},     {150, 5'000}, {200, 10'000},
                 {700, 10'000}, {800, 5'000}, {899, 50},    {900, 10'000}};
    for (const auto &[frame, sample] : cases)
        EXPECT_NEAR(samples[frame], sample, 1) << frame;
}

TEST(QMFadingsEffect, FadesFromOneSoundToAnotherWithoutADip) {
    const auto first = QMSound::soundWithData(steady(8000, 2000, 2));
    const auto second = QMSound::soundWithData(steady(8000, 2000, 2));
    const auto mixed =
        QMFadingsEffect::mixFade(first, 500, second, 0, 1000, QMFadingsEffect::Linear, nullptr);
    ASSERT_TRUE(mixed);
    EXPECT_EQ((*mixed)->length(), 1000);
    for (const int16_t sample : samplesOf((*mixed)->data()))
        ASSERT_NEAR(sample, 8000, 1);
}

TEST(QMAmplifyEffect, ReachesItsLevelInTime) {
    platform::UserDefaults::standard().setValue("QMSmartEdit", false);
    const auto track = trackOf(steady(10'000, 44'100, 2));
    track->sound()->setSelection({0, 44'100, 0b10});
    const QVariantMap settings = {{"level", 0.5}, {"fading", true}, {"duration", 0.1}, {"type", 0}};
    ASSERT_TRUE(change(*std::make_shared<QMAmplifyEffect>(settings), *track));
    const std::vector<int16_t> samples = samplesOf(*track);
    const struct {
        size_t frame;
        int sample;
    } cases[] = {{0, 10'000}, {2205, 7'500}, {4410, 5'000}, {39'000, 5'000}, {41'895, 7'500}};
    for (const auto &[frame, sample] : cases) {
        EXPECT_NEAR(samples[frame * 2 + 1], sample, 2) << frame;
        EXPECT_EQ(samples[frame * 2], 10'000) << frame;
    }
}
