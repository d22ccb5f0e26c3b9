#include "app/analysis/AnalysisTexts.h"

#include <gtest/gtest.h>

TEST(AnalysisTexts, TellResolutionsOfAnySoundApart) {
    const struct {
        double rate;
        int64_t samples;
        const char *text;
    } cases[] = {{44100, 2048, "22 Hz (46 ms)"},
                 {44100, 8192, "5.4 Hz (186 ms)"},
                 {384'000, 256, "1500 Hz (0.67 ms)"},
                 {100, 2048, "0.049 Hz (20 s)"}};
    for (const auto &[rate, samples, text] : cases)
        EXPECT_EQ(resolutionText(rate, samples), text);
    EXPECT_EQ(frequencyText(440.04, 5.4), "440.0");
    EXPECT_EQ(frequencyText(1.5034, 0.012), "1.503");
}
