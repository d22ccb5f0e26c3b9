#include "framework/dsp/Gauss.h"

#include <cmath>
#include <gtest/gtest.h>

/// The share of numbers within each distance from 0 is that of the normal distribution, on both sides.
TEST(Gauss, IsNormallyDistributed) {
    constexpr int Count = 2'000'000;
    constexpr double Distances[] = {0.1, 0.5, 1, 1.5, 2, 3, 3.5, 4};
    std::vector<int> within(std::size(Distances));
    int positive = 0;
    Gauss gauss(1);
    for (int i = 0; i < Count; i++) {
        const float number = gauss.next();
        positive += number > 0;
        for (size_t j = 0; j < within.size(); j++)
            within[j] += std::abs(number) < Distances[j];
    }
    EXPECT_NEAR(positive, Count / 2, 4000);
    for (size_t j = 0; j < within.size(); j++) {
        const double part = std::erf(Distances[j] / std::sqrt(2.0));
        EXPECT_NEAR(within[j], Count * part, 5 * std::sqrt(Count * part * (1 - part))) << Distances[j];
    }
}
