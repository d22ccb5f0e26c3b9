/*
 * Checks the mix that QMMixerSource makes of a list of tracks. Most inputs come from steady, whose
 * constant samples make the expected value at a frame a short sum. The helper mixed reads a mix
 * from start to end in blocks and returns one list of samples per channel, so the tests can look
 * at frames by index and take the list's size as the length.
 */
#include "framework/playback/QMMixerSource.h"

#include "tests/framework/playback/JudgedMix.h"
#include "tests/support/Gain.h"
#include "tests/support/LateUnit.h"

#include <gtest/gtest.h>

/// Returns a track whose samples all have the same value.
static std::shared_ptr<QMTrack> steady(float value, int64_t frames, int channels, int64_t offset,
                                       double rate = 48000) {
    const auto track = trackOf(dataOf(std::vector(size_t(frames * channels), value), channels, rate));
    track->setOffset(offset);
    return track;
}

static std::vector<std::vector<float>> mixed(const std::vector<std::shared_ptr<QMTrack>> &tracks) {
    const auto mixer = QMMixerSource::mixTracks(tracks);
    std::vector<std::vector<float>> result(mixer->format().channels);
    const platform::AudioBlock block(mixer->format(), 10'000);
    mixer->start();
    // The call puts the number of frames it delivered into frames, which may be less than a block,
    // so the count is set back to the full block before each further call.
    for (int64_t frames = block.frames(); mixer->retrieveData(block.buffers(), frames);
         frames = block.frames())
        for (size_t i = 0; i < result.size(); i++)
            result[i].insert(result[i].end(), block.buffers().samples<float>(int(i)),
                             block.buffers().samples<float>(int(i)) + frames);
    mixer->stop();
    // The loop ends on the first false, so the error has to be asked for to tell a finished mix
    // from a failed one.
    EXPECT_FALSE(mixer->error());
    return result;
}

TEST(QMMixerSource, SumsTracksAsTheyAreHeard) {
    const auto stereo = steady(0.25F, 50'000, 2, 0);
    stereo->metadata()->setValue("volume", 0.5);
    const auto left = steady(0.1F, 30'000, 1, 10'000);
    left->metadata()->setValue("type", 0);
    const auto panned = steady(0.1F, 30'000, 1, 40'000);
    panned->pannings()->replaceVolumesWith({{0, 0.5F}});
    // Adds no sound, but its 90,000 frames set the length of the mix, as the last audible track
    // ends at frame 70,000.
    const auto muted = steady(1, 90'000, 1, 0);
    muted->metadata()->setValue("mute", true);

    const auto result = mixed({stereo, left, panned, muted});
    ASSERT_EQ(result.size(), 2U);
    ASSERT_EQ(result[0].size(), 90'000U);
    // At frame 20,000 the stereo track gives 0.25 * 0.5 = 0.125 on both sides and the track of
    // type 0 adds 0.1 on the left only. The panned track counts as 0.1 * sqrt(2) = 0.141421 on the
    // left.
    const struct {
        size_t frame;
        float left, right;
    } cases[] = {{5'000, 0.125F, 0.125F},
                 {20'000, 0.225F, 0.125F},
                 {45'000, 0.125F + 0.141421F, 0.125F},
                 {60'000, 0.141421F, 0},
                 {80'000, 0, 0}};
    for (const auto &[frame, leftValue, rightValue] : cases) {
        EXPECT_NEAR(result[0][frame], leftValue, 1e-5) << frame;
        EXPECT_NEAR(result[1][frame], rightValue, 1e-5) << frame;
    }
}

TEST(QMMixerSource, SoundsLikeTheMixOfAnotherProgram) {
    const JudgedMix mix;
    const auto result = mixed(mix.tracks);
    // Has to hold before the loop, which uses mix.length() as the bound for its indexes.
    ASSERT_EQ(int64_t(result[0].size()), mix.length());
    for (int64_t i = 0; i < mix.length(); i++)
        for (int channel = 0; channel < 2; channel++)
            ASSERT_NEAR(result[size_t(channel)][size_t(i)], mix.sample(channel, i), 1e-6) << i;
}

TEST(QMMixerSource, MixesRatesAndKeepsMonoWhereAllIsMono) {
    // The first track lasts one second, which is 48,000 frames of the mix, and the second starts
    // right there. The looser tolerance below is for the track whose rate is converted.
    const auto result = mixed({steady(0.25F, 44'100, 1, 0, 44'100), steady(0.25F, 48'000, 1, 48'000)});
    ASSERT_EQ(result.size(), 1U);
    EXPECT_EQ(result[0].size(), 96'000U);
    EXPECT_NEAR(result[0][24'000], 0.25, 1e-3);
    EXPECT_NEAR(result[0][72'000], 0.25, 1e-5);
}

TEST(QMMixerSource, GoesThroughTheEffectsOfATrack) {
    const auto track = steady(0.5F, 1000, 1, 0);
    track->setEffects({std::make_shared<Gain>(0.5F), std::make_shared<Gain>(0.5F)});
    EXPECT_NEAR(mixed({track})[0][500], 0.125, 1e-6);

    track->setEffects({std::make_shared<LateUnit>(800, 2, true)});
    // The unit delays by 800 frames, so the 1000 frames of sound are heard from 800 to 1799. The
    // silent track keeps the mix going long enough to show them.
    const std::vector<float> echo = mixed({track, steady(0, 3000, 1, 0)})[0];
    ASSERT_EQ(echo.size(), 3000U);
    EXPECT_EQ(echo[799], 0);
    EXPECT_EQ(echo[1799], 0.5F) << "behind the end of the track";
    EXPECT_EQ(echo[1800], 0);
}
