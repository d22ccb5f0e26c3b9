#include "app/display/QMScaleView.h"

#include "app/markers/QMMarkerView.h"
#include "app/window/QMWholeSoundView.h"
#include "framework/editor/QMVelmoraController.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/Samples.h"

#include <QSignalSpy>
#include <QTest>
#include <gtest/gtest.h>

namespace {

/// Returns the columns of pixels that have a colour in a row of a view.
std::vector<int> columnsOf(QWidget &view, const QColor &colour, int row) {
    const QImage image = view.grab().toImage();
    std::vector<int> columns;
    for (int x = 0; x < image.width(); ++x)
        if (image.pixelColor(x, row).rgb() == colour.rgb())
            columns.push_back(x);
    return columns;
}

TEST(QMScaleView, CutsNoLabel) {
    QMScaleView scale;
    scale.setRate(1000);
    // A second is 200 points wide.
    scale.setZoomLevel(5);
    scale.setDisplaySelection(false);
    for (const int width : {410, 500}) {
        scale.resize(width, 30);
        const QImage image = scale.grab().toImage();
        bool hasLabel = false;
        for (int x = 402; x < width; ++x)
            for (int y = 10; y < 30; ++y)
                hasLabel |= image.pixel(x, y) != image.pixel(390, y);
        EXPECT_EQ(hasLabel, width == 500) << width;
    }
}

TEST(QMScaleView, HasAPositionInTheSameColumnAsAllOtherViews) {
    constexpr int64_t length = 2'000'000, click = 1'234'567;
    const QColor red = QMMarker::colorForIndex(1, false);
    std::vector<int16_t> samples(length);
    samples[click] = 32767;

    QMScaleView ruler;
    QMMarkerView strip;
    QMWholeSoundView overview;
    overview.addTrack(trackOf(dataOf(samples)), 0);
    strip.setMarkers(std::make_shared<QMMarkerList>(QMMarkerList::Markers{{"", click, 1}}));
    ruler.setPlayHead(click);
    ruler.setDisplaySelection(false);
    for (QWidget *view : {(QWidget *)&ruler, (QWidget *)&strip, (QWidget *)&overview})
        view->resize(1030, 80);
    const auto expectColumn = [&](int column) {
        EXPECT_EQ(columnsOf(strip, red, 79), std::vector{column});
        const QImage head = ruler.grab().toImage();
        const auto isHead = [&](int x) { return head.pixelColor(x, 75) == head.pixelColor(column, 75); };
        EXPECT_TRUE(isHead(column - 1) && isHead(column + 1));
        EXPECT_FALSE(isHead(column - 4) || isHead(column + 4));
    };

    const double all = length / 1000.0;
    for (const double zoom : {all, 300.7, 0.05}) {
        const double left = zoom == all ? -15 * zoom : click - 500.3 * zoom;
        ruler.setZoomLevel(zoom, left);
        strip.setZoomLevel(zoom, left);
        expectColumn(zoom == all ? 15 + int(click / all)
                                 : int((click - std::round(left / zoom) * zoom) / zoom));
    }
    const QColor wave = QMVelmoraController::colorForKey("QMWaveformColor");
    overview.show();
    EXPECT_TRUE(
        comesTrue([&] { return columnsOf(overview, wave, 10) == std::vector{15 + int(click / all)}; }));
}

TEST(QMScaleView, PlaysFromWhereTheUserPresses) {
    QMScaleView ruler;
    ruler.resize(1000, 24);
    ruler.setZoomLevel(100, -1500);
    QSignalSpy moved(&ruler, &QMScaleView::playHeadMoved);
    QTest::mousePress(&ruler, Qt::LeftButton, {}, QPoint(115, 10));
    QTest::mouseMove(&ruler, QPoint(215, 10));
    QTest::mouseMove(&ruler, QPoint(3, 10));
    QTest::mouseRelease(&ruler, Qt::LeftButton, {}, QPoint(3, 10));
    QTest::mouseMove(&ruler, QPoint(500, 10));
    ASSERT_EQ(moved.size(), 3);
    EXPECT_EQ(moved[0][0].toLongLong(), 10'050);
    EXPECT_EQ(moved[1][0].toLongLong(), 20'050);
    EXPECT_EQ(moved[2][0].toLongLong(), 0);
}

} // namespace
