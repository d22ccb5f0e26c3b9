#include "platform/audio/Resampler.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <limits>
#include <numbers>
#include <random>
#include <vector>

using platform::Resampler;

/// Returns the resampled sound, passed through in pieces of the given lengths.
static std::vector<float> resampled(Resampler &resampler, std::vector<float> samples, int64_t fed,
                                    int64_t room) {
    std::vector<float> all, ready(static_cast<size_t>(room));
    const auto keep = [&](int64_t count) { all.insert(all.end(), ready.begin(), ready.begin() + count); };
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
    EXPECT_EQ(resampler->process(samples.data(), 20'000, room.data(), 4000), 4000);
    EXPECT_EQ(resampler->process(samples.data(), 0, room.data(), 4000), 4000);
}

/// Together, a sine and a cosine tell which place of the sound is heard at each moment.
TEST(Resampler, GlidesFromOneRatioToTheNext) {
    constexpr double Turn = 1000; // in samples
    constexpr size_t Piece = 1000;
    Resampler sines = Resampler::variable(1), cosines = Resampler::variable(1);
    std::vector<float> sine(Piece), cosine(Piece), room(6 * Piece), x, y;
    const auto keep = [&room](std::vector<float> &all, int64_t count) {
        all.insert(all.end(), room.begin(), room.begin() + count);
        return count > 0;
    };
    std::minstd_rand random;
    constexpr int Pieces = 300;
    for (int piece = 0; piece < Pieces; piece++) {
        for (size_t i = 0; i < Piece; i++) {
            const double angle = 2 * std::numbers::pi * double(i) / Turn;
            sine[i] = float(std::sin(angle));
            cosine[i] = float(std::cos(angle));
        }
        keep(x, sines.process(sine.data(), Piece, room.data(), int64_t(room.size())));
        keep(y, cosines.process(cosine.data(), Piece, room.data(), int64_t(room.size())));
        const double ratio = std::pow(5, std::uniform_real_distribution(-1.0, 1.0)(random));
        sines.setRatio(ratio);
        cosines.setRatio(ratio);
    }
    while (keep(x, sines.finish(room.data(), 100))) {}
    while (keep(y, cosines.finish(room.data(), 100))) {}

    ASSERT_EQ(x.size(), y.size());
    double place = 0, speed = 1;
    for (size_t i = 1; i < x.size(); i++) {
        const double turned = std::atan2(x[i], y[i]) - std::atan2(x[i - 1], y[i - 1]);
        const double step = std::remainder(turned / (2 * std::numbers::pi), 1.0) * Turn;
        place += step;
        // The silence around the sound has an influence near its ends.
        if (place > 500 && place < Pieces * Piece - 500) {
            ASSERT_NEAR(std::hypot(x[i], y[i]), 1, 0.001) << i;
            ASSERT_NEAR(step, speed, 0.02) << i;
        }
        speed = step;
    }
    EXPECT_NEAR(place, Pieces * Piece, 20) << "nothing is lost";
}

TEST(Resampler, RefusesWhatIsNoRate) {
    const double infinite = std::numeric_limits<double>::infinity();
    for (const double rate : {0.0, -1.0, 1e-5, 1e15, std::nan(""), infinite}) {
        EXPECT_FALSE(Resampler::create(rate, 44100, Resampler::Quality::Medium)) << rate;
        EXPECT_FALSE(Resampler::create(44100, rate, Resampler::Quality::Medium)) << rate;
    }
}
