/*
 * Feeds impulses through a streaming rate converter and checks where they come out. The helper
 * drives process() over the input piece by piece and then finish() until it returns zero, the
 * order that a whole sound needs. The tests build on the converter's memory between calls: frames
 * that find no room must come out later, and the number of frames must not depend on the length of
 * the pieces.
 */
#include "platform/audio/Resampler.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <limits>
#include <vector>

using platform::Resampler;

/// Returns the resampled sound, passed through in pieces of the given lengths.
static std::vector<float> resampled(Resampler &resampler, std::vector<float> samples, int64_t fed,
                                    int64_t room) {
    std::vector<float> all, ready(static_cast<size_t>(room));
    const auto keep = [&](int64_t count) { all.insert(all.end(), ready.begin(), ready.begin() + count); };
    // The room can be too small for a piece: from 8000 to 192000, 100 frames make about 2400, but
    // there is room for 300. The rest has to wait inside the resampler until finish() fetches it.
    for (int64_t at = 0; at < int64_t(samples.size()); at += fed)
        keep(resampler.process(&samples[size_t(at)], std::min(fed, int64_t(samples.size()) - at),
                               ready.data(), room));
    while (const int64_t count = resampler.finish(ready.data(), room))
        keep(count);
    return all;
}

TEST(Resampler, KeepsEverythingInItsPlace) {
    const struct {
        double from, to;
    } cases[] = {{44100, 48000}, {96000, 44100}, {44100, 47999}, {8000, 192000}, {44100, 44100 / 1.37}};
    for (const auto &[from, to] : cases) {
        // There is a click each half second, the last one just before the end.
        std::vector<float> samples(size_t(from * 2.5 + 33));
        for (int click = 1; click <= 5; click++)
            samples[size_t(from / 2 * click)] = 1;
        const double length = std::round(double(samples.size()) * to / from);
        for (const int64_t piece : {100, 100'000}) {
            std::optional<Resampler> resampler = Resampler::create(from, to, Resampler::Quality::Medium);
            ASSERT_TRUE(resampler);
            const std::vector<float> result = resampled(*resampler, samples, piece, piece * 3);
            ASSERT_EQ(double(result.size()), length) << from << "->" << to;
            for (int click = 1; click <= 5; click++) {
                const double place = double(int64_t(from / 2 * click)) * to / from;
                // The search covers 20 frames around the expected place and is cut off at the end
                // of the sound. A peak lies on a whole frame, so it may be half a frame away from
                // the exact place.
                const auto around = result.begin() + int64_t(place) - 10;
                const auto peak = std::max_element(around, std::min(around + 20, result.end()));
                EXPECT_NEAR(double(peak - result.begin()), place, 0.51) << from << "->" << to;
            }
        }
    }
}

TEST(Resampler, KeepsWhatFindsNoRoomForTheNextTime) {
    std::optional<Resampler> resampler = Resampler::create(2, 1, Resampler::Quality::Low);
    const std::vector<float> samples(20'000);
    std::vector<float> room(4000);
    // Halving the rate makes about 10,000 frames of 20,000. The second call brings no input and
    // must still fill the room from what was held back.
    EXPECT_EQ(resampler->process(samples.data(), 20'000, room.data(), 4000), 4000);
    EXPECT_EQ(resampler->process(samples.data(), 0, room.data(), 4000), 4000);
}

TEST(Resampler, RefusesWhatIsNoRate) {
    const double infinite = std::numeric_limits<double>::infinity();
    // The values 1e-5 and 1e15 are positive and finite, yet they must be refused too, on either
    // side.
    for (const double rate : {0.0, -1.0, 1e-5, 1e15, std::nan(""), infinite}) {
        EXPECT_FALSE(Resampler::create(rate, 44100, Resampler::Quality::Medium)) << rate;
        EXPECT_FALSE(Resampler::create(44100, rate, Resampler::Quality::Medium)) << rate;
    }
}
