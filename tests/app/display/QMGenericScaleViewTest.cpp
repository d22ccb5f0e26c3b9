#include "app/display/QMGenericScaleView.h"

#include <gtest/gtest.h>

TEST(QMGenericScaleView, HasRoundValuesWithRoomBetween) {
    const struct {
        QSize size;
        double min, max;
        bool logarithmic;
        std::vector<double> values;
    } cases[] = {
        {{500, 20}, 0, 20, false, {0, 2, 4, 6, 8, 10, 12, 14, 16, 18, 20}},
        {{30, 200}, -0.5, 0.5, false, {-0.4, -0.2, 0, 0.2, 0.4}},
        {{30, 400}, 100, 2000, true, {125, 250, 500, 1000, 2000}},
        {{30, 200}, 1, 10000, true, {1, 10, 100, 1000, 10000}},
        {{30, 200}, 0, 1000, true, {}},
        {{30, 200}, 5, 5, false, {}},
    };
    for (const auto &[size, min, max, logarithmic, values] : cases) {
        std::vector<double> shown;
        QMGenericScaleView axis;
        axis.resize(size);
        axis.setMin(min);
        axis.setMax(max);
        axis.setLogarithmic(logarithmic);
        axis.grab();
        axis.setLabel([&](double value, double) {
            shown.push_back(value);
            return QString();
        });
        axis.grab();
        ASSERT_FALSE(shown.empty());
        // The first value only served to measure how wide labels are.
        shown.erase(shown.begin());
        ASSERT_EQ(shown.size(), values.size()) << min << " to " << max;
        for (size_t index = 0; index < values.size(); ++index)
            EXPECT_NEAR(shown[index], values[index], 1e-9);
    }
}
