#include "app/analysis/QMSpectrumController.h"

#include "app/analysis/QMSpectrumDocument.h"
#include "tests/support/Hands.h"

#include <gtest/gtest.h>

TEST(QMSpectrumController, ShowsAllAgainAfterItWasZoomed) {
    const Spectrum spectrum = {.bins = std::vector<std::complex<float>>(8193)};
    const auto document = QMSpectrumDocument::documentWithSpectrum(spectrum, "Silence");
    auto *window = dynamic_cast<QMSpectrumController *>(document->window());
    activate(*window);
    platform::perform({.command = "zoomIn:"}, window);
    EXPECT_LT(window->viewWidth(), 8000);
    platform::perform({.command = "jumpToDocument:"}, window);
    EXPECT_NEAR(window->viewWidth(), 8193, 1);
    document->close();
}
