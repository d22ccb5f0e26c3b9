#include "app/equalizers/CEquPreset.h"
#include "app/equalizers/CLPPreset.h"
#include "app/equalizers/PhonoCurves.h"
#include "app/equalizers/QMEqualizerAction.h"
#include "tests/app/effects/Applying.h"
#include "tests/framework/dsp/Noise.h"

#include <cmath>

TEST(PhonoCurves, AreThoseOfTheStandard) {
    EXPECT_NEAR(RIAA(20), 9.198, 0.001);
    EXPECT_NEAR(RIAA(20'000), 0.1045, 0.0001);
    EXPECT_NEAR(RIAAE(20), 6.5, 0.01);
    for (const auto curve : curves)
        EXPECT_NEAR(curve(1000), 1, 0.0003);
    for (const double frequency : {10, 300, 7000}) {
        EXPECT_NEAR(RIAA(frequency) * RIAAi(frequency), 1, 1e-9);
        EXPECT_NEAR(RIAAE(frequency) * RIAAEi(frequency), 1, 1e-9);
    }
}

TEST(CEquPreset, GoesSoftlyFromBandToBand) {
    CEquPreset preset(*QMBands::withCount(10));
    preset.SetValue(3, 6);
    preset.SetValue(9, -3);
    preset.SetValue(10, 100); // no such band
    const std::pair<double, double> levels[] = {{1, 0},   {160, 0},    {320, 6},     {320 * std::sqrt(2), 3},
                                                {640, 0}, {10'240, 0}, {20'480, -3}, {90'000, -3}};
    for (const auto &[frequency, level] : levels)
        EXPECT_NEAR(preset.GetFactorDB(frequency), level, 1e-9) << frequency;
}

TEST(QMEqualizerAction, ChangesNothingWithoutAReason) {
    const std::vector<float> samples = noise(100'000);
    EXPECT_EQ(changed(QMEqualizerAction(5), {}, samples, 2), samples);
    const QVariantMap riaa{{"lobass", 50.05}, {"bass", 500.5}, {"high", 2122.05}};
    EXPECT_EQ(changed(QMEqualizerAction(QMEqualizerAction::Records), riaa, samples), samples);
    const std::vector<float> louder = changed(QMEqualizerAction(3), {{"preamp", 6.0}}, samples);
    for (size_t i = 0; i < samples.size(); i++)
        ASSERT_NEAR(louder[i], samples[i] * std::pow(10, 0.3), 1e-5) << i;
}

TEST(QMEqualizerAction, RefusesWhatADocumentMayNotSay) {
    const auto track = trackOf(steady(1, 10));
    const std::pair<int, int> known[] = {{0, 0}, {0, 3}, {3, 0}, {5, 0}, {10, 0}, {50, 0}},
                              wrong[] = {{0, 4}, {0, -1}, {0, 99}, {7, 0}, {-1, 0}, {30'000, 0}};
    for (const auto &[bands, curve] : known)
        EXPECT_TRUE(QMEqualizerAction(bands, curve).canChange(*track, {0, 10})) << bands << ", " << curve;
    for (const auto &[bands, curve] : wrong) {
        QMEqualizerAction action(bands, curve);
        EXPECT_FALSE(apply(action, *track, {0, 10})) << bands << ", " << curve;
    }
}
