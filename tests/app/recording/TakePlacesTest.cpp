#include "app/recording/TakePlaces.h"

#include <gtest/gtest.h>

using Stretch = TakePlaces::Stretch;

static void measure(TakePlaces &places, int part, int64_t frame, double shift) {
    for (int i = 0; i < 10; i++)
        places.note(part, frame + i * 1000, shift + (i % 2 ? 0.3 : -0.3));
}

void PrintTo(const Stretch &stretch, std::ostream *stream) {
    *stream << stretch.start << " to " << stretch.end << " by " << stretch.shift << " + " << stretch.drift;
}

TEST(TakePlaces, FindsWhereEachStretchOfATakeBelongs) {
    TakePlaces places(5000);
    EXPECT_EQ(places.stretches(300, {}), (std::vector<Stretch>{{0, 300, 5000}})) << "nobody played";

    // The clock isn't right yet.
    places.note(0, 0, 9000);
    measure(places, 0, 1000, 4700);
    EXPECT_EQ(places.stretches(20000, {}), (std::vector<Stretch>{{300, 20000, 4700}}))
        << "what comes before the first sound is left out";

    measure(places, 0, 12000, 3700); // the machine was busy: the tracks waited for 1000 frames
    measure(places, 1, 21000, 3100); // after a pause, the tracks were heard 600 frames later
    const std::vector<Stretch> all = {{300, 12000, 4700}, {12000, 20000, 3700}, {20600, 40000, 3100}};
    EXPECT_EQ(places.stretches(40000, {20000}), all);
    EXPECT_EQ(placeOf(100, all), 5000);
    EXPECT_EQ(placeOf(20100, all), 23700);
    EXPECT_EQ(placeOf(30000, all), 33100);
}

TEST(TakePlaces, FollowsAClockThatDrifts) {
    constexpr double Drift = 50e-6; // 30 ms in ten minutes
    TakePlaces places(0);
    constexpr int64_t Length = 600 * 48000;
    for (int64_t frame = 0; frame < Length; frame += 1000)
        places.note(0, frame, 700 + Drift * double(frame) + (frame % 2000 ? 0.3 : -0.3));
    const auto stretches = places.stretches(Length, {});
    ASSERT_EQ(stretches.size(), 1);
    EXPECT_EQ(stretches[0].shift, 700);
    EXPECT_NEAR(double(placeOf(Length, stretches)), double(Length + 700 + 1440), 1);

    // The first second, in which devices still adjust their clocks.
    TakePlaces beginning(0);
    for (int64_t frame = 0; frame < 48000; frame += 1000)
        beginning.note(0, frame, 700 + double(frame) / 800);
    EXPECT_EQ(beginning.stretches(48000, {})[0].drift, 0);

    std::vector<float> samples(48000);
    samples[100] = samples[47900] = 1;
    const QMSoundData recorded = QMSoundData::store({48000, 4, 1}, samples.data(), 48000);
    const QMSoundData laid = laidOut(recorded, {{0, 48000, 0, 0.01}}, 0);
    std::vector<float> frames(size_t(laid.length()));
    laid.read(frames.data(), 0, laid.length());
    EXPECT_EQ(laid.length(), 48480);
    EXPECT_GT(frames[101], 0.9);
    EXPECT_GT(frames[48379], 0.9);
}

TEST(TakePlaces, LaysStretchesSideBySide) {
    const QMSoundQuality quality(48000, 2, 1);
    const std::vector<int16_t> samples = {1, 2, 3, 4, 5, 6, 7, 8};
    const QMSoundData recorded = QMSoundData::store(quality, samples.data(), int64_t(samples.size()));
    // The second stretch covers a frame of the first, and the third leaves a gap.
    const QMSoundData laid = laidOut(recorded, {{1, 4, 102}, {4, 6, 101}, {6, 8, 102}}, 101);
    std::vector<int16_t> frames(size_t(laid.length()));
    laid.read(frames.data(), 0, laid.length());
    EXPECT_EQ(frames, (std::vector<int16_t>{0, 0, 2, 3, 5, 6, 0, 7, 8}));
}
