#include "framework/formats/TrackFiller.h"

#include "tests/support/Samples.h"

#include <gtest/gtest.h>

TEST(TrackFiller, KeepsSoundInItsPlaceUnlessMostOfItWouldBeSilence) {
    constexpr int64_t Second = 500;
    const std::vector<int16_t> sound(Second, 7);
    TrackFiller filler(QMSoundQuality(double(Second), 2, 1));
    filler.add(std::as_bytes(std::span(sound)));
    filler.addMissing(Second);
    for (int jump = 0; jump < 100; jump++) {
        filler.add(std::as_bytes(std::span(sound)));
        filler.addMissing(500 * Second); // a damaged file can ask for this again and again
    }
    const QMSoundData data = filler.finish().front()->sound()->data();
    const std::vector<int16_t> samples = samplesOf(data.part(0, 3 * Second));
    EXPECT_EQ(std::vector(samples.begin() + Second, samples.end() - Second), std::vector<int16_t>(Second, 0));
    EXPECT_EQ(samples.back(), 7);
    EXPECT_GT(data.length(), 600 * Second);
    EXPECT_LT(data.length(), 1000 * Second);
}
