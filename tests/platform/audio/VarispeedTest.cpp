/*
 * Pulls generated sound through a converter of variable speed and compares each output frame with
 * the value that the source has at that place. The converter asks the callback for input when it
 * needs some, and the callback counts what it has handed out. That count, less what the converter
 * still holds, has to match the place reached in the sound.
 */
#include "platform/audio/Varispeed.h"

#include "tests/support/DeviceThread.h"

#include <cmath>
#include <gtest/gtest.h>

using namespace platform;

/// Returns the sample of a tone at a frame, or between two.
static double toneAt(double frame) { return std::sin(frame * 0.3) / 2; }

TEST(Varispeed, PlaysEachPlaceAtItsTimeWhileTheSpeedChanges) {
    int64_t next = 0;
    Varispeed varispeed(1, [&](const AudioBuffers &buffers, int64_t frames) {
        // The source gives at most 100 frames at a time, so the converter has to ask repeatedly to
        // fill a block of 4000.
        frames = std::min<int64_t>(frames, 100);
        for (int64_t i = 0; i < frames; i++)
            buffers.samples<float>(0)[i] = float(toneAt(double(next++)));
        return frames;
    });
    const AudioBlock block(StreamDescription::native(0, 1), 4000);
    const DeviceThread watched;
    double place = 0;
    for (const double speed : {1.0, 44100.0 / 48000, 0.5, 2.0, 5.25, 1.0}) {
        ASSERT_EQ(varispeed.process(block.buffers(), 4000, speed), 4000);
        double worst = 0;
        // The place runs on from one speed to the next, so a gap or jump at a change shows up as
        // an error in the tone.
        for (int64_t i = 0; i < 4000; i++, place += speed)
            // Silence before the beginning has an influence on the first frames.
            if (place > 400)
                worst =
                    std::max(worst, std::abs(double(block.buffers().samples<float>(0)[i]) - toneAt(place)));
        EXPECT_LT(worst, 1e-4) << speed;
        EXPECT_NEAR(double(next) - varispeed.held(), place, 1e-6) << speed;
    }
}

TEST(Varispeed, LeavesSamplesAsTheyAreAtTheirOwnSpeedAndRemovesWhatIsTooHigh) {
    const auto played = [](double speed, auto sampleAt) {
        int64_t next = 0;
        Varispeed varispeed(1, [&](const AudioBuffers &buffers, int64_t frames) {
            for (int64_t i = 0; i < frames; i++)
                buffers.samples<float>(0)[i] = sampleAt(next++);
            return frames;
        });
        const AudioBlock block(StreamDescription::native(0, 1), 3000);
        EXPECT_EQ(varispeed.process(block.buffers(), 3000, speed), 3000);
        const float *samples = block.buffers().samples<float>(0);
        return std::vector<float>(samples, samples + 3000);
    };
    // The values jump about (0, 0.919, 0.838), so filtering or a shift by one frame would be
    // noticed. At speed 1 the samples must be exactly equal.
    const auto steps = [](int64_t frame) { return float(frame * 7919 % 1000) / 1000; };
    const std::vector<float> same = played(1, steps);
    for (int64_t i = 0; i < 3000; i++)
        ASSERT_EQ(same[size_t(i)], steps(i)) << i;

    // At double speed the tone would advance by 4.4 radians per frame, beyond the limit of pi, and
    // come back as a false lower tone. It has to be filtered out; the first 100 frames are left
    // out of the check.
    const std::vector<float> high =
        played(2, [](int64_t frame) { return float(std::sin(2.2 * double(frame))); });
    for (size_t i = 100; i < 3000; i++)
        ASSERT_LT(std::abs(high[i]), 1e-3) << i;
}
