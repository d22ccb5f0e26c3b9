#include "framework/dsp/QMResponseEffect.h"

#include "framework/effects/ApplyToTrack.h"
#include "framework/services/QMTaskController.h"
#include "tests/framework/dsp/Noise.h"
#include "tests/framework/sources/ListSource.h"
#include "tests/framework/sources/Pulling.h"
#include "tests/support/Samples.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numbers>

using Steps = QMResponseEffect::Steps;

static double same(double) { return 1; }

/// Returns the gain at a frequency. From 40 Hz on, it is 12 dB up and down by turns, an octave apart.
static double wavy(double frequency) {
    const double octaves = std::log2(std::max(frequency, 40.0) / 40);
    return std::pow(10, 12 * std::cos(std::numbers::pi * octaves) / 20);
}

static std::vector<float> tone(double frequency, double rate, size_t frames) {
    std::vector<float> tone(frames);
    for (size_t i = 0; i < frames; i++)
        tone[i] = float(std::sin(2 * std::numbers::pi * frequency * double(i) / rate));
    return tone;
}

static std::vector<float> filtered(const std::shared_ptr<QMAudioSource> &source, const QMResponse::Gain &gain,
                                   Steps steps, int64_t atOnce = 5000) {
    QMResponseEffect effect("", QMResponse(gain, source->format().rate), steps);
    effect.readFrom(source);
    effect.start();
    return pullSamples(effect, atOnce);
}

TEST(QMResponseEffect, GivesBackWhatItsResponseLeavesAlone) {
    for (const Steps steps : {Steps::Small, Steps::Large})
        for (const size_t frames : {0, 1, 4096, 100'001}) {
            const std::vector<float> samples = noise(2 * frames);
            for (const double rate : {1.0, 44100.0})
                EXPECT_TRUE(filtered(std::make_shared<ListSource>(samples, 2, rate), same, steps) == samples)
                    << frames << " at " << rate;
        }
}

TEST(QMResponseEffect, MakesTonesAsStrongAsItsResponseSaysAndAddsNone) {
    for (const double rate : {44100.0, 48000.0, 96000.0, 192000.0})
        for (const double frequency : {20.0, 40.0, 80.0, 1000.0, 15'000.0}) {
            const std::vector<float> samples = tone(frequency, rate, size_t(2.5 * rate));
            const std::vector<float> result =
                filtered(std::make_shared<ListSource>(samples, 1, rate), wavy, Steps::Large);
            ASSERT_EQ(result.size(), samples.size());
            double product = 0, power = 0, rest = 0;
            const size_t first = samples.size() * 2 / 5, end = samples.size() * 3 / 5;
            for (size_t i = first; i < end; i++) {
                product += double(result[i]) * samples[i];
                power += double(samples[i]) * samples[i];
            }
            const double gain = product / power;
            EXPECT_NEAR(20 * std::log10(gain / wavy(frequency)), 0, 0.1) << frequency << " at " << rate;
            for (size_t i = first; i < end; i++)
                rest = std::max(rest, std::abs(result[i] / gain - samples[i]));
            EXPECT_LT(20 * std::log10(rest), -100) << frequency << " at " << rate;
        }
}

TEST(QMResponseEffect, GivesTheSameWhereLongRangesAreParted) {
    const std::vector<float> samples = noise(2'300'000);
    const auto track = trackOf(dataOf(samples));
    const auto effect = std::make_shared<QMResponseEffect>("", QMResponse(wavy, 44100), Steps::Large);
    const int64_t first = 1001, end = 2'299'001;
    ASSERT_TRUE(
        applyToTrack(*effect, *track, {first, end}, *QMTaskController::taskWithName(""), QMSeams::Hard));
    std::vector<float> result(samples.size());
    track->sound()->data().read(result.data(), 0, int64_t(result.size()));
    const std::vector<float> whole = filtered(std::make_shared<ListSource>(samples), wavy, Steps::Small);
    for (int64_t i = 0; i < int64_t(samples.size()); i++)
        ASSERT_NEAR(result[size_t(i)], i >= first && i < end ? whole[size_t(i)] : samples[size_t(i)], 1e-5)
            << i;
}

TEST(QMResponseEffect, FadesOverToANewResponse) {
    const double rate = 44100;
    const auto source = std::make_shared<ListSource>(tone(100, rate, 100'000));
    QMResponseEffect effect("", QMResponse(same, rate), Steps::Small);
    effect.readFrom(source);
    effect.start();
    const platform::AudioBlock block(effect.format(), 10'000);
    std::vector<float> result;
    while (const int64_t frames = effect.retrieveAll(block.buffers(), block.frames())) {
        const auto *samples = block.buffers().samples<const float>(0);
        result.insert(result.end(), samples, samples + frames);
        effect.setSettings(QMResponse([](double) { return 0.1; }, rate));
    }
    const float steepest = float(2 * std::numbers::pi * 100 / rate);
    for (size_t i = 1; i < result.size(); i++)
        ASSERT_LT(std::abs(result[i] - result[i - 1]), 1.1F * steepest) << i;
    const auto [lowest, highest] = std::minmax_element(result.begin() + 20'000, result.end());
    EXPECT_NEAR(*highest, 0.1, 0.001) << "it is heard soon";
    EXPECT_NEAR(*lowest, -0.1, 0.001);
}
