/*
 * Checks that labels stand at round frequencies no more than 200 points apart: at 50 bins a point,
 * 500 Hz are 500 / 0.05 = 10000 bins, or 200 points.
 */
#include "app/analysis/QMFrequencyScaleView.h"

#include <gtest/gtest.h>

TEST(QMFrequencyScaleView, HasALabelWithinTwoHundredPoints) {
    QMFrequencyScaleView scale;
    scale.setBinWidth(0.05);
    for (const auto &[zoom, hertz] : {std::pair(50.0, 500.0), {2.0, 20.0}, {0.5, 5.0}, {0.02, 0.2}}) {
        scale.setZoomLevel(zoom);
        EXPECT_NEAR(scale.spacing() * 0.05, hertz, 1e-9) << zoom;
    }
}
