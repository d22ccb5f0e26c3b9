#include "app/units/QMAUWrapper.h"

#include "framework/sources/QMEffectChain.h"
#include "tests/framework/sources/ListSource.h"
#include "tests/framework/sources/Pulling.h"
#include "tests/support/Playing.h"
#include "tests/support/TestUnits.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

static std::shared_ptr<QMAUWrapper> unit(const QString &name, const QVariantMap &values = {}) {
    const auto holder = QMAudioUnitsHolder::holderForUri("urn:test:" + name);
    if (!holder)
        return nullptr;
    const auto unit = std::make_shared<QMAUWrapper>(*holder);
    unit->setSettings({{"params", QVariantMap{{"uri", holder->uri}, {"values", values}}}});
    return unit;
}

/// Returns noise in which each frame differs from all others.
static std::vector<float> sound(size_t length) {
    std::vector<float> samples(length);
    uint32_t random = 1;
    for (float &sample : samples)
        sample = float(int32_t(random = random * 1664525 + 1013904223)) / float(1U << 31);
    return samples;
}

static std::vector<float> through(QMEffectChain &chain, const std::vector<float> &samples, int channels = 1) {
    chain.setSource(std::make_shared<ListSource>(samples, channels));
    chain.start();
    const std::vector<float> result = pullSamples(chain, 3000);
    chain.stop();
    return result;
}

TEST(QMAUWrapper, IsHeardAsItIsSet) {
    const std::vector<float> samples = sound(50'000);
    std::vector<float> expected = samples;
    for (float &sample : expected)
        sample *= 1e-9F;
    QMEffectChain mono({unit("level", {{"level", 1e-9}})}), stereo({unit("level", {{"level", 1e-9}})});
    EXPECT_EQ(through(mono, samples), expected);
    EXPECT_EQ(through(stereo, samples, 2), expected) << "there are two of it";
}

TEST(QMAUWrapper, KeepsEachFrameInItsPlaceThroughLateUnits) {
    const std::vector<float> samples = sound(20'000);
    QMEffectChain one({unit("late")}), two({unit("late"), unit("late", {{"frames", 300}})});
    EXPECT_EQ(through(one, samples), samples);
    EXPECT_EQ(through(two, samples), samples);
}

TEST(QMAUWrapper, EndsNothingButItself) {
    const std::pair<const char *, const char *> faults[] = {{"crash", "has crashed"},
                                                            {"exit", "has crashed"},
                                                            {"hang", "doesn't respond"},
                                                            {"rubbish", "no usable sound"}};
    const std::vector<float> samples = sound(40'000);
    for (const auto &[name, reason] : faults) {
        QMEffectChain applied({unit(name, {{"after", 10'000}})});
        EXPECT_LT(through(applied, samples).size(), samples.size()) << name;
        ASSERT_TRUE(applied.error()) << name;
        EXPECT_THAT(applied.error()->text.toStdString(), HasSubstr(reason));

        QMEffectChain heard({unit(name, {{"after", 10'000}}), unit("late")});
        heard.setLive(true);
        EXPECT_EQ(through(heard, samples), samples) << name;
        EXPECT_FALSE(heard.error());
    }
}

TEST(QMAUWrapper, SaysWhenItCanNotBeOpened) {
    for (const char *name : {"stillborn", "demanding"}) {
        QMEffectChain chain({unit(name)});
        chain.setNeedsAll(true);
        EXPECT_TRUE(through(chain, sound(1000)).empty());
        ASSERT_TRUE(chain.error()) << name;
        EXPECT_THAT(chain.error()->text.toStdString(), HasSubstr("could not be loaded"));
    }
}

TEST(QMAUWrapper, ChangesAndEndsWithoutAGapOrAClickWhileItIsPlayed) {
    FakeDevices devices;
    const auto track = ramp(480'000);
    const auto player = playerOf({track}, {0, 480'000});
    const auto late = unit("late"), level = unit("level", {{"level", 1}});
    track->setEffects({late, level});
    ASSERT_TRUE(player->start());
    run(devices, *player, 0.5);
    for (const QMEffectChain::Units &rack :
         {QMEffectChain::Units{level, late}, {level}, {unit("exit"), late}, {level, unit("hang")}}) {
        track->setEffects(rack);
        run(devices, *player, 0.5);
    }
    const std::vector<float> &left = devices.played("speaker", 0);
    for (size_t i = 500; i < left.size(); i++)
        ASSERT_NEAR(left[i] * 480'000, i, 0.1);

    track->setEffects({level});
    run(devices, *player, 0.5);
    level->setSettings(
        {{"params", QVariantMap{{"uri", "urn:test:level"}, {"values", QVariantMap{{"level", 0}}}}}});
    platform::Notifications::post(QMTrack::EffectsChanged, track);
    run(devices, *player, 0.6);
    EXPECT_EQ(left.back(), 0);
    level->setBypass(true);
    platform::Notifications::post(QMTrack::EffectsChanged, track);
    run(devices, *player, 0.6);
    EXPECT_NEAR(left.back() * 480'000, left.size() - 1, 0.1);
    stop(devices, *player);
}
