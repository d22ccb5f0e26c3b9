#include "framework/dsp/WindowFunction.h"

#include <gmock/gmock.h>

using testing::FloatNear;
using testing::Pointwise;

TEST(WindowFunction, RisesToTheMiddleAndFallsAgain) {
    const struct {
        int number;
        std::vector<float> values;
    } cases[] = {
        {0, {1, 1, 1, 1, 1}},         {1, {1, 1, 1, 1, 1}},
        {2, {0, 0.34F, 1, 0.34F, 0}}, {3, {0.04F, 0.5F, 0.96F, 0.5F, 0.04F}},
        {4, {0, 0.5F, 1, 0.5F, 0}},   {5, {0, 0.5F, 1, 0.5F, 0}},
        {6, {0, 0.5F, 1, 0.5F, 0}},   {7, {0, 0.75F, 1, 0.75F, 0}},
    };
    for (const auto &[number, values] : cases) {
        const auto function = WindowFunction(number);
        EXPECT_THAT(spectrumWindow(function, 5), Pointwise(FloatNear(1e-6F), values)) << number;
        EXPECT_THAT(blockWindow(function, 4),
                    Pointwise(FloatNear(1e-6F), std::vector(values.begin(), values.end() - 1)))
            << number;
    }
}
