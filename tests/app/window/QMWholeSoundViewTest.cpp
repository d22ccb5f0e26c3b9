/*
 * Presses, drags and clicks at chosen points of a view of a whole sound, then checks the range of
 * frames that its controller, a ScrollingWindow, holds afterwards. Steps within a test build on
 * each other, since a drag starts from the range that the previous one left. The other tests count
 * signals: when the sound becomes too short or long enough again, when a clip is parted or joined,
 * and when a handle asks for another height.
 */
#include "app/window/QMWholeSoundView.h"

#include "app/window/QMMoverView.h"
#include "app/window/WholeSound.h"
#include "framework/services/QMAccessController.h"
#include "framework/services/QMUndoManager.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "tests/app/display/ScrollingWindow.h"
#include "tests/support/Samples.h"

#include <QSignalSpy>
#include <QTest>
#include <gtest/gtest.h>

namespace {

/// Tests with a view in which the sound begins at point 15 and each point stands for 100 frames.
struct QMWholeSoundViewTest : testing::Test {
    QMWholeSoundViewTest() {
        overview.resize(1030, 100);
        overview.addTrack(track, 0);
        overview.setController(&window);
        overview.show();
        // Frames 20'000 to 40'000 lie at points 215 to 415, as 15 + 20'000 / 100 = 215.
        window.scrollTo(20'000, 40'000);
    }

    void drag(int from, int to) {
        QTest::mousePress(&overview, Qt::LeftButton, {}, QPoint(from, 50));
        QTest::mouseMove(&overview, QPoint(to, 50));
        QTest::mouseRelease(&overview, Qt::LeftButton, {}, QPoint(to, 50));
    }
    void expectRange(double left, double right) const {
        EXPECT_NEAR(window.left, left, 0.01);
        EXPECT_NEAR(window.right, right, 0.01);
    }

    const std::shared_ptr<QMTrack> track =
        trackOf(QMSoundData::silence(QMSoundQuality(44100, 2, 1), 100'000));
    // Members are destroyed in reverse order, so the view goes before the window whose address it
    // holds.
    ScrollingWindow window;
    QMWholeSoundView overview;
};

TEST_F(QMWholeSoundViewTest, ScrollsAndZoomsByItsFrame) {
    // Point 300 is inside the range, so both edges move by 50 points, which are 5000 frames.
    drag(300, 350);
    expectRange(25'000, 45'000);
    drag(266, 216); // the left edge of the range
    expectRange(20'000, 45'000);
    // The right edge at frame 45'000 is at point 465, one beside the press.
    drag(464, 514);
    expectRange(20'000, 50'000);
    drag(215, 2000); // an edge stays on its side of the other one
    EXPECT_LT(window.left, window.right);
}

TEST_F(QMWholeSoundViewTest, GoesWhereTheUserClicks) {
    // The click is at frame (815 - 15) * 100 = 80'000, which becomes the middle of the range; its
    // width of 20'000 stays.
    QTest::mouseClick(&overview, Qt::LeftButton, {}, QPoint(815, 50));
    expectRange(70'000, 90'000);
    EXPECT_EQ(window.movedToSelection, 0);
    QTest::mouseDClick(&overview, Qt::LeftButton, {}, QPoint(815, 50));
    EXPECT_EQ(window.movedToSelection, 1);
}

TEST_F(QMWholeSoundViewTest, TellsWhenTheSoundIsTooShort) {
    QSignalSpy changes(&overview, &QMWholeSoundView::longEnoughChanged);
    EXPECT_TRUE(overview.longEnough());
    track->sound()->setLength(9999);
    EXPECT_FALSE(overview.longEnough());
    // The offset counts too: 1 + 9999 = 10'000 frames are enough.
    track->changeOffset(1);
    EXPECT_TRUE(overview.longEnough());
    overview.removeTrack(track);
    EXPECT_FALSE(overview.longEnough());
    EXPECT_EQ(changes.size(), 3);
}

TEST(WholeSound, TellsWhenClipsArePartedAndJoined) {
    const auto track = trackOf(QMSoundData::silence(QMSoundQuality(44100, 2, 1), 1000));
    WholeSound sound;
    sound.setTracks({track});
    QSignalSpy changes(&sound, &WholeSound::changed);
    // Even a gap without length parts the clip.
    track->metadata()->setValue("QMGapsList", QVariantList{QVariantMap{{"pos", 500}, {"length", 0}}});
    EXPECT_EQ(changes.size(), 1);
    track->metadata()->setValue("QMGapsList", {});
    EXPECT_EQ(changes.size(), 2);
}

TEST_F(QMWholeSoundViewTest, IsResizedWithinLimits) {
    QMMoverView handle(&overview);
    handle.show();
    QSignalSpy asked(&handle, &QMMoverView::resizeTo);
    QObject::connect(&handle, &QMMoverView::resizeTo, &overview,
                     [&](int height) { overview.resize(overview.width(), height); });
    QTest::mousePress(&handle, Qt::LeftButton, {}, QPoint(50, 3));
    for (const auto &[way, height] : {std::pair(30, 130), {400, 200}, {500, 200}, {-500, 70}}) {
        QTest::mouseMove(&handle, QPoint(50, 3 + way));
        EXPECT_EQ(overview.height(), height);
    }
    // Moving by 400 and by 500 both end at the limit of 200, so the second asks for nothing new.
    EXPECT_EQ(asked.size(), 3);
}

} // namespace
