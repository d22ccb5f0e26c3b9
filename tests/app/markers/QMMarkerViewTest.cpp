#include "app/markers/QMMarkerView.h"

#include "framework/services/QMAccessController.h"
#include "framework/services/QMUndoManager.h"
#include "tests/app/display/ScrollingWindow.h"

#include <QTest>
#include <ctime>
#include <gtest/gtest.h>

namespace {

using Markers = QMMarkerList::Markers;

struct QMMarkerViewTest : testing::Test {
    QMMarkerViewTest() {
        markers->setUndoManager(undo);
        strip.resize(1000, 20);
        strip.setZoomLevel(100, 0);
        strip.setMarkers(markers);
        strip.setController(&window);
        strip.show();
    }

    /// Drags the flag at the first place to the second.
    void drag(const QPoint &from, const QPoint &to) {
        QTest::mousePress(&strip, Qt::LeftButton, {}, from);
        QTest::mouseMove(&strip, (from + to) / 2);
        QTest::mouseMove(&strip, to);
        EXPECT_EQ(markers->markers(), before) << "Something changed before the flag was let go";
        QTest::mouseRelease(&strip, Qt::LeftButton, {}, to);
    }

    const Markers before = {{"Verse", 10'000, 1}, {"Chorus", 30'000, 2}};
    const std::shared_ptr<QMUndoManager> undo =
        std::make_shared<QMUndoManager>(std::make_shared<QMAccessController>());
    const std::shared_ptr<QMMarkerList> markers = std::make_shared<QMMarkerList>(before);
    ScrollingWindow window;
    QMMarkerView strip;
};

TEST_F(QMMarkerViewTest, MovesAFlagAndTakesThatBack) {
    drag({105, 10}, {505, 15});
    EXPECT_EQ(markers->markers(), (Markers{{"Chorus", 30'000, 2}, {"Verse", 50'000, 1}}));
    EXPECT_EQ(undo->undoName(), "Modify Marker");
    undo->undo();
    EXPECT_EQ(markers->markers(), before);

    drag({105, 10}, {-300, 10});
    EXPECT_EQ(markers->markers().front(), (QMMarker{"Verse", 0, 1}));
}

TEST_F(QMMarkerViewTest, RemovesAFlagThatIsDraggedOut) {
    drag({305, 10}, {305, 90});
    EXPECT_EQ(markers->markers(), (Markers{{"Verse", 10'000, 1}}));
    undo->undo();
    EXPECT_EQ(markers->markers(), before);
}

TEST_F(QMMarkerViewTest, EditsWithADoubleClickAndLeavesAClickAlone) {
    QTest::mouseClick(&strip, Qt::LeftButton, {}, {305, 10});
    QTest::mouseDClick(&strip, Qt::LeftButton, {}, {700, 10});
    EXPECT_TRUE(window.edited.empty());
    QTest::mouseDClick(&strip, Qt::LeftButton, {}, {305, 10});
    EXPECT_EQ(window.edited, (Markers{{"Chorus", 30'000, 2}}));
    EXPECT_EQ(markers->markers(), before);
    EXPECT_FALSE(undo->canUndo());
}

TEST_F(QMMarkerViewTest, ShowsTheWholeNameOfAMarkerAtTheEnd) {
    strip.setEnd(98'500, 15);
    const int needed = strip.boundsForLocation(30'000).width();
    markers->replaceMarkersWith({{"Verse", 10'000, 1}, {"Chorus", 98'000, 2}});
    EXPECT_EQ(strip.boundsForLocation(98'000), QRect(981 - needed, 1, needed, 18));
    EXPECT_EQ(strip.markerUnder({982.0 - needed, 10})->name, "Chorus");
    EXPECT_FALSE(strip.markerUnder({985, 10}));

    markers->replaceMarkersWith({{"Verse", 97'000, 1}, {"Chorus", 98'000, 2}});
    EXPECT_EQ(strip.boundsForLocation(98'000).left(), 980) << "where the flag before it has the place";
}

TEST_F(QMMarkerViewTest, ShowsANameOfASingleLetter) {
    const auto picture = [this](const QString &name) {
        markers->replaceMarkersWith({{name, 10'000, 1}});
        return strip.grab().toImage();
    };
    EXPECT_NE(picture("A"), picture("Ä")) << "letters of one width";
}

TEST_F(QMMarkerViewTest, LetsGoOfAMarkerThatIsGone) {
    QTest::mousePress(&strip, Qt::LeftButton, {}, {105, 10});
    QTest::mouseMove(&strip, {205, 10});
    markers->removeMarker(before[0]);
    QTest::mouseRelease(&strip, Qt::LeftButton, {}, {205, 10});
    EXPECT_EQ(markers->markers(), (Markers{{"Chorus", 30'000, 2}}));
}

TEST_F(QMMarkerViewTest, StaysQuickWithManyMarkers) {
    Markers many;
    for (int64_t index = 0; index < 1'000'000; ++index)
        many.push_back({"Marker", index, 0});
    strip.setMarkers(std::make_shared<QMMarkerList>(many));
    strip.setZoomLevel(1000, 0);
    const std::clock_t start = std::clock();
    strip.grab();
    // Drawing a flag for each marker would take several seconds.
    EXPECT_LT(double(std::clock() - start) / CLOCKS_PER_SEC, 0.5);
}

} // namespace
