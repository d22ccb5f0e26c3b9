#include "framework/dsp/QMSpectrumTransformer.h"

#include "framework/effects/ApplyToTrack.h"
#include "framework/services/QMTaskController.h"
#include "tests/framework/dsp/Noise.h"
#include "tests/framework/sources/ListSource.h"
#include "tests/framework/sources/Pulling.h"
#include "tests/support/Samples.h"

#include <cmath>
#include <functional>
#include <gtest/gtest.h>
#include <limits>
#include <numbers>

using platform::AudioBuffers;

namespace {

class Filter : public QMSpectrumTransformer {
public:
    Filter(const std::shared_ptr<QMAudioSource> &source, std::function<double(double)> gain) :
        QMSpectrumTransformer(4096), _gain(std::move(gain)) {
        readFrom(source);
        start();
    }
    void transformSpectra(std::vector<Spectrum> &spectra) override {
        for (Spectrum &spectrum : spectra)
            for (size_t bin = 0; bin < spectrum.size(); bin++)
                spectrum[bin] *= float(_gain(double(bin) * format().rate / blockSize()));
    }

private:
    const std::function<double(double)> _gain; ///< returns the gain at a frequency
};

/// Removes the mean of each block.
class Levelling : public QMBlockTransformer {
public:
    explicit Levelling(const std::shared_ptr<QMAudioSource> &source) : QMBlockTransformer(1024) {
        readFrom(source);
        start();
    }
    void transformData(const AudioBuffers &buffers, int64_t &) override {
        if (++_blocks == failing)
            return fail({"Test", 1, "Too much"});
        float *first = buffers.samples<float>(0) + soundStart(),
              *end = buffers.samples<float>(0) + soundEnd();
        const float mean = std::accumulate(first, end, 0.0F) / float(end - first);
        std::for_each(first, end, [mean](float &sample) { sample -= mean; });
    }

    int failing = 0; ///< the number of the block that fails; 0: none

private:
    int _blocks = 0;
};

} // namespace

static double same(double) { return 1; }

TEST(QMSpectrumTransformer, GivesBackWhatItsFilterLeavesAlone) {
    for (const size_t frames : {0, 1, 2048, 4096, 30'001})
        for (const int64_t atOnce : {333, 2048, 100'000})
            for (const int64_t sourceAtOnce : {100, 100'000}) {
                const std::vector<float> samples = noise(2 * frames);
                const auto source = std::make_shared<ListSource>(samples, 2);
                source->mostAtOnce = sourceAtOnce;
                Filter filter(source, same);
                EXPECT_TRUE(pullSamples(filter, atOnce) == samples) << frames << " frames by " << atOnce;
            }
}

TEST(QMSpectrumTransformer, KeepsDamageWhereItIs) {
    std::vector<float> samples = noise(10'000);
    samples[5000] = std::numeric_limits<float>::infinity();
    Filter filter(std::make_shared<ListSource>(samples), [](double) { return 0.5; });
    const std::vector<float> result = pullSamples(filter);
    for (size_t i = 0; i < samples.size(); i++)
        if (i != 5000)
            ASSERT_NEAR(result[i], samples[i] / 2, 1e-6) << i;
}

/// Returns the gain at a frequency of an equalizer with a band for each octave, after the band at 640 Hz was
/// raised by 12 dB.
static double boost(double frequency) {
    const double octaves = std::min(std::abs(std::log2(std::max(frequency, 1.0) / 640)), 1.0);
    return std::pow(10, 12 * (1 + std::cos(std::numbers::pi * octaves)) / 2 / 20);
}

TEST(QMSpectrumTransformer, LeavesNoStepsBetweenBlocks) {
    for (const double rate : {44100.0, 96000.0, 192000.0}) {
        for (const double frequency : {100.0, 640.0}) {
            std::vector<float> tone;
            for (int i = 0; i < int(rate); i++)
                tone.push_back(float(std::sin(2 * std::numbers::pi * frequency * i / rate)));
            Filter filter(std::make_shared<ListSource>(tone, 1, rate), boost);
            const std::vector<float> result = pullSamples(filter);
            ASSERT_EQ(result.size(), tone.size());
            double worst = 0;
            for (size_t i = tone.size() / 4; i < tone.size() * 3 / 4; i++)
                worst = std::max(worst, std::abs(result[i] / boost(frequency) - tone[i]));
            EXPECT_LT(20 * std::log10(worst), frequency == 100 ? -70 : -60) << frequency << " at " << rate;
        }
    }
}

namespace {

/// Gives all blocks the same loudness.
class Evener : public QMSpectrumTransformer {
public:
    Evener() : QMSpectrumTransformer(4096) {}
    void transformSpectra(std::vector<Spectrum> &spectra) override {
        for (Spectrum &spectrum : spectra) {
            const auto power = [](double sum, std::complex<float> bin) { return sum + std::norm(bin); };
            const double all = std::accumulate(spectrum.begin(), spectrum.end(), 0.0, power);
            for (std::complex<float> &bin : spectrum)
                bin *= float(500 / std::sqrt(all));
        }
    }
};

class EvenerInParts : public Evener {
public:
    std::shared_ptr<QMEffectSource> another() const override { return std::make_shared<EvenerInParts>(); }
};

} // namespace

TEST(QMBlockTransformer, GivesTheSameWhereLongRangesAreParted) {
    const std::vector<float> samples = noise(2'300'000);
    std::vector<float> results[2];
    const std::shared_ptr<QMEffectSource> effects[] = {std::make_shared<Evener>(),
                                                       std::make_shared<EvenerInParts>()};
    for (size_t i = 0; i < 2; i++) {
        const auto track = trackOf(dataOf(samples));
        ASSERT_TRUE(
            applyToTrack(*effects[i], *track, {1001, 2'299'001}, *QMTaskController::taskWithName("")));
        results[i].resize(samples.size());
        track->sound()->data().read(results[i].data(), 0, int64_t(samples.size()));
    }
    EXPECT_NE(results[0], samples);
    EXPECT_TRUE(results[0] == results[1]);
}

TEST(QMBlockTransformer, HearsWhatLiesAroundItsRange) {
    std::vector<float> tone;
    for (int i = 0; i < 50'000; i++)
        tone.push_back(float(std::sin(2 * std::numbers::pi * i / 64)));
    const auto track = trackOf(dataOf(tone));
    const QMSoundSelection range(10'001, 40'002);
    const auto task = QMTaskController::taskWithName("");
    ASSERT_TRUE(applyToTrack(*std::make_shared<Evener>(), *track, range, *task, QMSeams::Hard));
    std::vector<float> result(tone.size());
    track->sound()->data().read(result.data(), 0, int64_t(result.size()));
    const float gain = result[25'616] / tone[25'616];
    EXPECT_GT(std::abs(gain - 1), 0.1);
    for (size_t i = 0; i < tone.size(); i++)
        ASSERT_NEAR(result[i], tone[i] * (i >= 10'001 && i < 40'002 ? gain : 1), 1e-4) << i;
}

TEST(QMBlockTransformer, TellsSoundFromTheSilenceAroundIt) {
    for (const size_t frames : {100, 1024, 10'000}) {
        Levelling levelling(std::make_shared<ListSource>(std::vector<float>(frames, 0.5)));
        EXPECT_EQ(pullSamples(levelling), std::vector<float>(frames));
    }
}

TEST(QMBlockTransformer, WaitsForSoundThatIsStillToCome) {
    const std::vector<float> samples = noise(10'000);
    const auto source = std::make_shared<ListSource>(std::vector<float>());
    source->live = true;
    Filter filter(source, same);
    std::vector<float> all;
    const auto pull = [&] {
        const std::vector<float> some = pullSamples(filter);
        all.insert(all.end(), some.begin(), some.end());
    };
    for (auto next = samples.begin(); next != samples.end(); next += 500) {
        source->add({next, next + 500});
        pull();
        EXPECT_TRUE(filter.moreToCome());
    }
    EXPECT_LT(all.size(), samples.size());
    source->live = false;
    pull();
    EXPECT_FALSE(filter.moreToCome());
    EXPECT_TRUE(all == samples);
}

TEST(QMBlockTransformer, BeginsAnewWhereItIsSentTo) {
    const std::vector<float> samples = noise(20'000);
    Filter filter(std::make_shared<ListSource>(samples), same);
    for (const int position : {15'000, 3000}) {
        filter.jumpTo(position);
        EXPECT_TRUE(pullSamples(filter) == std::vector(samples.begin() + position, samples.end()));
    }
}

TEST(QMBlockTransformer, SaysWhyItsEffectCannotGoOn) {
    Levelling levelling(std::make_shared<ListSource>(std::vector<float>(10'000)));
    levelling.failing = 5;
    EXPECT_EQ(pullSamples(levelling).size(), 3 * 512U);
    EXPECT_EQ(levelling.error()->code, 1);
}
