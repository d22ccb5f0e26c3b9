/*
 * Runs sounds through chains of effect units that answer late, have other channels than the track,
 * or can't be used, and checks that each frame still comes out at its place. The late units
 * multiply by 1.5, and the sources count or stay constant, so a sample tells both its origin and
 * the units it went through. Later tests keep one chain running while its source grows or its
 * units change. Settings reach a running chain through follow(), which is called with the units
 * after they have changed.
 */
#include "framework/sources/QMEffectChain.h"

#include "framework/sources/QMEffectUnitManager.h"
#include "tests/framework/sources/ListSource.h"
#include "tests/framework/sources/Pulling.h"
#include "tests/support/Gain.h"
#include "tests/support/LateUnit.h"

#include <gmock/gmock.h>

using testing::Each;
using testing::ElementsAre;
using Units = QMEffectChain::Units;

/// Returns the output of the units, pulled in blocks of the given length.
static std::vector<float> through(const Units &units, const std::shared_ptr<QMAudioSource> &source,
                                  int64_t atOnce = 700) {
    QMEffectChain chain(units);
    chain.setSource(source);
    chain.start();
    const std::vector<float> samples = pullSamples(chain, atOnce);
    chain.stop();
    return samples;
}

TEST(QMEffectChain, KeepsEachFrameInItsPlaceHoweverLateItsUnitsAre) {
    const auto late = [](int64_t latency) { return std::make_shared<LateUnit>(latency, 1); };
    // The delays lie below and above the lengths and blocks. Units that are late by 1000 and 300
    // frames must still give back a sound of a single frame, so the chain has to drop the first
    // 1300 frames they return and feed them on after the source has ended.
    for (const Units &units : {Units{late(1)}, Units{late(1000), late(300)}, Units{late(512)}, Units{}})
        for (const int length : {0, 1, 512, 5000})
            for (const int64_t atOnce : {1, 512, 10'000}) {
                const auto source = counting(0, length);
                // The source hands out fewer frames than it is asked for, so a short answer must
                // not be taken for the end.
                source->mostAtOnce = 300;
                // The expected samples come from a second source, so that the one under test is
                // still unread.
                std::vector<float> expected = pullSamples(*counting(0, length));
                for (size_t i = 0; i < units.size(); i++)
                    for (float &sample : expected)
                        sample *= 1.5F;
                ASSERT_EQ(through(units, source, atOnce), expected) << length << " " << atOnce;
            }
}

TEST(QMEffectChain, UsesUnitsWhoseChannelsAreNotThoseOfTheTrack) {
    // The unit makes two channels of the mono track, times 1.5 and 0.5. Their mean is the sample
    // itself.
    EXPECT_THAT(through({std::make_shared<LateUnit>(10, 2)}, counting(1, 4)), ElementsAre(1, 2, 3))
        << "the mean of 1.5 and 0.5";
    const auto stereo = std::make_shared<ListSource>(std::vector<float>{2, 4, 6, 8}, 2);
    // Each channel goes through the mono unit by itself. Had they been mixed, both samples of a
    // frame would be equal.
    EXPECT_THAT(through({std::make_shared<LateUnit>(10, 1)}, stereo), ElementsAre(3, 6, 9, 12));
}

TEST(QMEffectChain, LetsTheSoundPassWhatIsMissing) {
    // The first two units drop out and are listed by name in missing(), in their order. The gain
    // behind them still has to work.
    const Units units = {QMEffectUnitManager::sharedInstance().unit("Comp", "Maker", {}),
                         std::make_shared<LateUnit>(5, 7), std::make_shared<Gain>(2)};
    QMEffectChain chain(units);
    chain.setSource(counting(1, 4));
    chain.start();
    EXPECT_THAT(pullSamples(chain), ElementsAre(2, 4, 6));
    EXPECT_EQ(chain.missing(), QStringList({"Comp", "Late 5"}));
}

TEST(QMEffectChain, WaitsForSoundThatIsStillToCome) {
    const auto source = counting(0, 700);
    source->live = true;
    QMEffectChain chain({std::make_shared<LateUnit>(100, 1)});
    chain.setSource(source);
    chain.start();
    // While more may come, the unit only gets whole blocks of 512 frames: 700 frames give one
    // block, less the 100 by which the unit is late, makes 412.
    EXPECT_EQ(pullSamples(chain).size(), 412U);
    source->add(std::vector<float>(600, 2));
    source->live = false;
    const std::vector<float> rest = pullSamples(chain);
    ASSERT_EQ(rest.size(), 888U);
    // Of 700 + 600 frames, 412 are gone, so 888 are left. Index 287 is frame 699, the last of the
    // first part, and the next one is the first of the added twos.
    EXPECT_EQ(rest[287], 1.5F * 699);
    EXPECT_EQ(rest[288], 3);
}

TEST(QMEffectChain, FollowsSettingsAndSwitchesWhileItRuns) {
    const auto gain = std::make_shared<Gain>(2);
    const auto late = std::make_shared<LateUnit>(1000, 1);
    const Units units = {late, gain};
    const auto source = std::make_shared<ListSource>(std::vector<float>(100'000, 0.5F));
    QMEffectChain chain(units);
    chain.setSource(source);
    chain.start();
    const platform::AudioBlock block(chain.format(), 4096);
    const auto next = [&] {
        chain.retrieveAll(block.buffers(), block.frames());
        const auto *samples = block.buffers().samples<const float>(0);
        return std::vector(samples, samples + block.frames());
    };
    // 0.5 times 1.5 times 2.
    EXPECT_THAT(next(), Each(1.5F));
    gain->setSettings({{"factor", 4}});
    EXPECT_TRUE(chain.follow(units));
    // Only the last frame is compared, as the new factor may be blended in over the first ones:
    // 0.5 * 1.5 * 4 = 3.
    EXPECT_EQ(next().back(), 3);
    chain.setBypass(true);
    EXPECT_EQ(next().back(), 0.5F);
    chain.setBypass(false);
    EXPECT_EQ(next().back(), 3);
    for (const auto &unit : units)
        unit->setBypass(true);
    EXPECT_TRUE(chain.follow(units));
    const std::vector<float> switched = next();
    EXPECT_EQ(switched.back(), 0.5F);
    // The sound falls from 3 to 0.5. A hard switch would be a step of 2.5, so the change has to be
    // spread over more than 100 frames.
    for (size_t i = 1; i < switched.size(); i++)
        ASSERT_LT(std::abs(switched[i] - switched[i - 1]), 0.02) << i;
    // The same units in another order can't be taken over by the running chain.
    EXPECT_FALSE(chain.follow({gain, late}));
}

TEST(QMEffectChain, LetsUnitsHearWhatWasBefore) {
    QMEffectChain chain({std::make_shared<LateUnit>(1000, 1)});
    chain.setSource(counting(0, 3000));
    chain.setLead(700);
    chain.start();
    const std::vector<float> samples = pullSamples(chain);
    // The units hear the first 700 frames, but the chain doesn't deliver them: 3000 - 700 = 2300,
    // beginning with frame 700.
    ASSERT_EQ(samples.size(), 2300U);
    EXPECT_EQ(samples[0], 1.5F * 700);
    EXPECT_EQ(samples.back(), 1.5F * 2999);
}
