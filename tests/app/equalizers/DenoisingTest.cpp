/*
 * The tests measure how much noise the denoising actions take out and how much other sound they
 * leave, mostly by comparing levels in decibels before and after. A noise profile is learned by
 * pulling a sound through the learner, and is then handed to the action through a static member.
 * The remaining tests check the conversion of profiles to other rates and to the settings of the
 * dialog, and the filters for an offset and a frequency band.
 */
#include "app/equalizers/DenoisingActions.h"
#include "app/equalizers/DenoisingControllers.h"
#include "app/equalizers/QMNoiseLearner.h"
#include "platform/system/UserDefaults.h"
#include "tests/app/effects/Applying.h"
#include "tests/framework/dsp/Noise.h"
#include "tests/framework/sources/ListSource.h"
#include "tests/framework/sources/Pulling.h"

#include <QDoubleSpinBox>
#include <cmath>
#include <numbers>
#include <numeric>

using platform::UserDefaults;

// Decibels relative to a mean power of 1, so a sine at full scale has about -3. Silence gives
// minus infinity, which passes any check for being quieter than a limit. The samples must not be
// empty.
static double levelOf(const std::vector<float> &samples) {
    double power = 0;
    for (const float sample : samples)
        power += double(sample) * sample;
    return 10 * std::log10(power / double(samples.size()));
}

/// Returns white noise with an RMS level in decibels.
static std::vector<float> hiss(double level, size_t samples = 200'000) {
    std::vector<float> hiss = noise(samples);
    // The difference in decibels divided by 20 is the exponent for amplitudes: 40 dB too loud
    // gives a factor of 0.01.
    const double gain = std::pow(10, (level - levelOf(hiss)) / 20);
    for (float &sample : hiss)
        sample *= float(gain);
    return hiss;
}

static QMNoiseProfile learned(const std::vector<float> &samples, int channels, double rate) {
    QMNoiseLearner learner;
    learner.readFrom(std::make_shared<ListSource>(samples, channels, rate));
    learner.start();
    // Pulling the sound to its end is what feeds the learner, so it has to come before the profile
    // is read. The learner must pass the sound on unchanged.
    EXPECT_EQ(pullSamples(learner), samples);
    return *learner.profile();
}

static std::vector<float> without(const QMNoiseProfile &noise, const std::vector<float> &samples,
                                  int channels, double rate) {
    // The action takes its profile from this static member and not from its settings, so it has to
    // be set before each use and stays set afterwards.
    QMLearnedNoiseAction::learned = noise;
    return changed(QMLearnedNoiseAction(), {}, samples, channels, rate);
}

TEST(QMDenoisingAction, TakesOutWhiteNoiseOfItsLevelAtAnyRate) {
    for (const int older : {0, 1}) {
        UserDefaults::standard().setValue("QMDenoisingAlgorithm", older);
        for (const double rate : {44100.0, 96000.0, 192000.0})
            for (const int channels : {1, 2}) {
                const auto levelAfter = [&](double value) {
                    return levelOf(
                        changed(QMDenoisingAction(), {{"value", value}}, hiss(-45), channels, rate));
                };
                // The value is the level of the noise to be removed. Set 1 dB above the hiss of
                // -45, it has to lower the hiss by at least 25 dB. Set 10 dB below, it may take
                // away no more than 3.
                EXPECT_LT(levelAfter(-44), -70) << rate;
                EXPECT_GT(levelAfter(-55), -48) << rate;
            }
    }
    // Clears the choice of algorithm, which would otherwise hold for the tests that follow.
    UserDefaults::standard().setValue("QMDenoisingAlgorithm", {});
}

TEST(QMLearnedNoiseAction, TakesOutHissBesideLoudBass) {
    const std::vector<float> hissing = hiss(-70);
    const QMNoiseProfile profile = learned(hissing, 1, 44100);
    std::vector<float> music = hissing;
    for (size_t i = 0; i < music.size(); i++)
        music[i] += float(0.48 * std::sin(2 * std::numbers::pi * 60 * double(i) / 44100));
    const auto levelOfTreble = [](std::vector<float> samples) {
        // Each difference multiplies a tone by twice the sine of pi * frequency / rate. At 60 Hz
        // that is about 0.0085, so after four times the bass is some 165 dB weaker, while the
        // highest frequencies grow up to sixteenfold. What is left to measure is the hiss alone.
        for (int times = 0; times < 4; times++)
            std::adjacent_difference(samples.begin(), samples.end(), samples.begin());
        // Leaves out both ends, where the filter and the first differences have no full history.
        return levelOf({samples.begin() + 10'000, samples.end() - 10'000});
    };
    EXPECT_LT(levelOfTreble(without(profile, music, 1, 44100)), levelOfTreble(music) - 40);
}

TEST(QMNoiseLearner, LearnsTheSameFromAnyNumberOfChannelsAndAnyLength) {
    const std::vector<float> reference = hiss(-40);
    for (const double rate : {44100.0, 96000.0})
        for (const int channels : {1, 2})
            for (const size_t samples : {200'000, 8000}) {
                const QMNoiseProfile profile =
                    learned({reference.begin(), reference.begin() + int64_t(samples)}, channels, rate);
                EXPECT_LT(levelOf(without(profile, reference, 1, rate)), -55);
                // This hiss has twice the amplitude of the learned one, 6 dB more, and may lose no
                // more than 5 dB. A profile that came out too strong would take it away as well.
                EXPECT_GT(levelOf(without(profile, hiss(-34), 2, rate)), -39) << "not twice as much";
            }
    QMNoiseLearner learner;
    learner.readFrom(std::make_shared<ListSource>(std::vector<float>()));
    learner.start();
    EXPECT_FALSE(learner.profile());
}

TEST(QMNoiseProfile, SuitsOtherRates) {
    // Noise of a device has the same strength at each frequency at 96 kHz, only over a wider range.
    const QMNoiseProfile profile = learned(hiss(-40), 1, 44100);
    const QMPowers here = profile.powersAt(44100), there = profile.powersAt(96000);
    const auto at = [](const QMPowers &powers, double frequency, double rate) {
        // The powers are spread evenly from 0 to half the rate, so the same frequency has another
        // index at another rate. The frequency has to be high enough to reach at least the first
        // of them, or the index would wrap around.
        return powers[size_t(frequency / (rate / 2) * double(powers.size())) - 1];
    };
    for (const double frequency : {100, 1000, 15'000})
        EXPECT_NEAR(at(there, frequency, 96000) / at(here, frequency, 44100) * 44100 / 96000, 1, 0.1);
    // A sound at 44100 Hz holds nothing above 22050 Hz, so the profile has no noise to report
    // there.
    EXPECT_EQ(at(there, 30'000, 96000), 0);
}

TEST(QMMultibandNoiseController, DescribesTheNoiseThatItLearned) {
    for (const double rate : {44100.0, 96000.0, 8000.0}) {
        const QVariantMap settings{{"preamp", -50.0}, {"band0", 20.0}, {"band1", 12.0},
                                   {"band2", 0.0},    {"band3", -6.0}, {"band4", -20.0}};
        const QVariantMap found =
            QMMultibandNoiseController::settingsFor(QMMultibandNoiseController::noise(settings, rate), rate);
        // The same noise can be described by different pairs of preamp and band, so only their sum
        // is compared. Here -50 and 20 make -40, and so would -45 and 10.
        const auto level = [](const QVariantMap &map, int band) {
            return map["preamp"].toDouble() + map[QMBands::key(band)].toDouble() / 2;
        };
        // At 8000 Hz the sound ends at 4000 Hz, so only the three lower bands are compared.
        for (int band = 0; band < (rate > 8000 ? 5 : 3); band++)
            EXPECT_NEAR(level(found, band), level(settings, band), 1) << band << " at " << rate;
    }
}

TEST(QMMultibandNoiseController, HasRoomForWhatItLearns) {
    // The level drops by 77 dB at 300 Hz, a far steeper shape than the hiss of the other tests,
    // which drives the bands apart.
    const auto rumble =
        QMNoiseProfile::withLevels([](double frequency) { return frequency < 300 ? -21 : -98; }, 44100);
    QMMultibandNoiseController controller;
    const QVariantMap settings = QMMultibandNoiseController::settingsFor(rumble, 44100);
    for (auto setting = settings.begin(); setting != settings.end(); ++setting) {
        const auto *field = controller.findChild<QDoubleSpinBox *>(setting.key());
        ASSERT_TRUE(field) << setting.key().toStdString();
        // A spin box limits a value to its range, so a setting beyond it would be changed silently
        // as soon as the dialog shows it.
        EXPECT_GE(setting->toDouble(), field->minimum()) << setting.key().toStdString();
        EXPECT_LE(setting->toDouble(), field->maximum()) << setting.key().toStdString();
    }
}

TEST(QMOffsetAction, RemovesTheOffsetUpToTheEndAndNoTones) {
    std::vector<float> samples(100'001, 0.25F);
    // Covers the last sample too, where a filter that looks ahead runs out of sound.
    for (const float sample : changed(QMOffsetAction(), {}, samples))
        ASSERT_NEAR(sample, 0, 1e-7);
    std::vector<float> tone;
    for (size_t i = 0; i < samples.size(); i++)
        tone.push_back(float(std::sin(2 * std::numbers::pi * 30 * double(i) / 44100) / 2));
    for (size_t i = 0; i < samples.size(); i++)
        samples[i] += tone[i];
    const std::vector<float> result = changed(QMOffsetAction(), {}, samples);
    // With a deep tone of 30 Hz on top of the offset, only the offset may go. The ends are left
    // out, as the tone is compared where the filter has sound on both sides.
    for (size_t i = 20'000; i < 80'000; i++)
        ASSERT_NEAR(result[i], tone[i], 0.001) << i;
}

TEST(QMFrequencyBandAction, RemovesNoMoreThanItsBand) {
    // Both edges of the band are 5 Hz wide and straight: halfway between 40 and 45 Hz the gain is
    // 0.5, and it mirrors this between 65 and 70.
    const std::pair<double, double> gains[] = {{40, 1}, {42.5, 0.5}, {45, 0}, {50, 0},
                                               {65, 0}, {67.5, 0.5}, {70, 1}};
    const auto gain = QMFrequencyBandController::gain(QMFrequencyBandController::defaults);
    for (const auto &[frequency, expected] : gains)
        EXPECT_NEAR(gain(frequency), expected, 1e-9) << frequency;
}
