/*
 * Checks the keyboard and the zoom commands of a spectrum's window, using a silent spectrum of
 * 8193 bins. The place that is read out has to be found in the accessible description of the
 * focused widget, which begins with the frequency. Both tests activate the window first, since
 * keys need a focused widget, and close the document at the end.
 */
#include "app/analysis/QMSpectrumController.h"

#include "app/analysis/QMSpectrumDocument.h"
#include "tests/support/Hands.h"

#include <gtest/gtest.h>

TEST(QMSpectrumController, KeysMoveThePlaceThatIsReadOut) {
    const Spectrum spectrum = {.bins = std::vector<std::complex<float>>(8193)};
    const auto document = QMSpectrumDocument::documentWithSpectrum(spectrum, "Silence");
    activate(*document->window());
    std::vector<double> frequencies;
    // The first key only shows the place in the middle. The next one gives the length of a step,
    // by which the last two are judged: Shift makes it ten times as long, and Left goes back by
    // one.
    for (const auto &[key, modifiers] :
         std::vector<std::pair<Qt::Key, Qt::KeyboardModifiers>>{{Qt::Key_Right, {}},
                                                                {Qt::Key_Right, {}},
                                                                {Qt::Key_Right, Qt::ShiftModifier},
                                                                {Qt::Key_Left, {}}}) {
        QTest::keyClick(document->window()->windowHandle(), key, modifiers);
        frequencies.push_back(
            QApplication::focusWidget()->accessibleDescription().section(' ', 0, 0).toDouble());
    }
    EXPECT_NEAR(frequencies[0], 11025, 30) << "the middle";
    const double step = frequencies[1] - frequencies[0];
    EXPECT_GT(step, 0);
    EXPECT_NEAR(frequencies[2] - frequencies[1], 10 * step, 2 * step);
    EXPECT_NEAR(frequencies[2] - frequencies[3], step, step / 4);
    document->close();
}

TEST(QMSpectrumController, ShowsAllAgainAfterItWasZoomed) {
    const Spectrum spectrum = {.bins = std::vector<std::complex<float>>(8193)};
    const auto document = QMSpectrumDocument::documentWithSpectrum(spectrum, "Silence");
    auto *window = dynamic_cast<QMSpectrumController *>(document->window());
    activate(*window);
    platform::perform({.command = "zoomIn:"}, window);
    // The width of the view counts bins. Less than 8000 of the 8193 means that it did zoom in, and
    // the command after it must bring all of them back.
    EXPECT_LT(window->viewWidth(), 8000);
    platform::perform({.command = "jumpToDocument:"}, window);
    EXPECT_NEAR(window->viewWidth(), 8193, 1);
    document->close();
}
