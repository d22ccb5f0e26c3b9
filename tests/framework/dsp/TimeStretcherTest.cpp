#include "framework/dsp/TimeStretcher.h"

#include "tests/framework/dsp/Noise.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <gtest/gtest.h>
#include <numbers>

using Quality = TimeStretcher::Quality;
using Samples = std::vector<float>;

static constexpr double Rate = 48000;

/// Returns the stretched channels.
static std::vector<Samples> stretched(const std::vector<Samples> &channels, Quality quality, double stretch,
                                      int threads = 1, double rate = Rate) {
    int64_t place = 0;
    const auto source = [&](const platform::AudioBuffers &buffers, int64_t frames) {
        frames = std::min(frames, int64_t(channels.front().size()) - place);
        for (size_t i = 0; i < channels.size(); i++)
            std::copy_n(channels[i].begin() + place, frames, buffers.samples<float>(int(i)));
        place += frames;
        return frames;
    };
    TimeStretcher stretcher(rate, int(channels.size()), quality, stretch, source, threads);
    const platform::AudioBlock block(platform::StreamDescription::native(rate, int(channels.size())), 5000);
    std::vector<Samples> result(channels.size());
    for (int64_t came = 5000; came == 5000;) {
        came = stretcher.process(block.buffers(), 5000);
        for (size_t i = 0; i < channels.size(); i++)
            result[i].insert(result[i].end(), block.buffers().samples<float>(int(i)),
                             block.buffers().samples<float>(int(i)) + came);
    }
    return result;
}

static std::vector<size_t> clickPlaces() {
    std::vector<size_t> places;
    for (size_t i = 0; i < 12; i++)
        places.push_back(480 + i * 16'337); // the first one comes 10 ms after the start, as in a selected bar
    return places;
}

static Samples clicks() {
    Samples samples(210'000);
    for (const size_t place : clickPlaces())
        for (size_t i = 0; i < 200; i++)
            samples[place + i] = 0.8F * float(std::exp(-double(i) / 30) * std::cos(0.9 * double(i)));
    return samples;
}

TEST(TimeStretcher, KeepsEachClickOnceAndInTime) {
    for (const Quality quality : {Quality::Quick, Quality::Best})
        for (const double speed : {0.5, 0.8, 1.25, 2.0}) {
            SCOPED_TRACE(speed);
            Samples result = stretched({clicks()}, quality, 1 / speed).front();
            EXPECT_EQ(result.size(), size_t(std::llround(210'000 / speed)));
            for (const size_t place : clickPlaces()) {
                const auto expected = result.begin() + std::llround(double(place) / speed);
                const auto before = std::min<ptrdiff_t>(expected - result.begin(), 2000);
                const auto highest = std::max_element(expected - before, expected + 2000);
                EXPECT_LT(std::abs(highest - expected), 48) << "a millisecond";
                EXPECT_GT(*highest, 0.8 * 0.8);
                std::fill(highest - 48, highest + 300, 0.0F);
            }
            EXPECT_LT(*std::ranges::max_element(result), 0.1) << "none comes again";
        }
}

/// Returns the lowest and highest level of a tone in decibels, measured every 50 ms.
static std::pair<double, double> levels(const Samples &samples, double frequency) {
    double least = 1e9, most = -1e9;
    constexpr size_t Block = 9600;
    for (size_t start = Block; start + 2 * Block < samples.size(); start += Block / 4) {
        std::complex<double> sum;
        for (size_t i = 0; i < Block; i++)
            sum += double(samples[start + i]) * std::pow(std::sin(std::numbers::pi * double(i) / Block), 2) *
                   std::polar(1.0, 2 * std::numbers::pi * frequency / Rate * double(start + i));
        const double level = 20 * std::log10(std::abs(sum));
        least = std::min(least, level);
        most = std::max(most, level);
    }
    return {least, most};
}

TEST(TimeStretcher, HoldsTonesUnderClicks) {
    Samples samples = clicks();
    const double frequencies[] = {220, 554.37, 1318.5};
    for (size_t i = 0; i < samples.size(); i++)
        for (const double frequency : frequencies)
            samples[i] += 0.15F * float(std::sin(2 * std::numbers::pi * frequency * double(i) / Rate));
    for (const double speed : {0.8, 1.25, 2.0})
        for (const double frequency : frequencies) {
            const auto [least, most] =
                levels(stretched({samples}, Quality::Best, 1 / speed).front(), frequency);
            EXPECT_LT(most - least, 0.5) << speed << " " << frequency;
        }
}

TEST(TimeStretcher, GivesTheSameOnAnyNumberOfThreadsAndKeepsOppositeChannels) {
    Samples left = noise(300'000), right;
    for (const float sample : left)
        right.push_back(-sample);
    for (const Quality quality : {Quality::Quick, Quality::Best}) {
        const auto alone = stretched({left, right}, quality, 1.3);
        EXPECT_TRUE(stretched({left, right}, quality, 1.3, 3) == alone);
        for (size_t i = 0; i < alone[0].size(); i++)
            ASSERT_NEAR(alone[0][i], -alone[1][i], 1e-6);
    }
}

TEST(TimeStretcher, TakesAnyLengthRateAndStretch) {
    for (const Quality quality : {Quality::Quick, Quality::Best})
        for (const double rate : {8000.0, 44100.0, 192'000.0})
            for (const size_t frames : {0, 1, 1000, 30'001})
                for (const double stretch : {0.04, 0.37, 25.0}) {
                    const Samples result = stretched({noise(frames)}, quality, stretch, 1, rate).front();
                    EXPECT_EQ(result.size(), size_t(std::llround(double(frames) * stretch)));
                    EXPECT_TRUE(
                        std::ranges::all_of(result, [](float sample) { return std::abs(sample) < 9; }));
                }
}
