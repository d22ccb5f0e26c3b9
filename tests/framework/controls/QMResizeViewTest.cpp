#include "framework/controls/QMResizeView.h"

#include "platform/system/UserDefaults.h"

#include <QSignalSpy>
#include <QTest>
#include <gtest/gtest.h>

using platform::UserDefaults;

namespace {

struct QMResizeViewTest : testing::Test {
    QMResizeViewTest() {
        track.resize(600, 100);
        panel.setGeometry(400, 0, 200, 100);
        handle.setGeometry(0, 0, 9, 100);
        track.show();
        UserDefaults::standard().setValue("QMEffectsViewSize", 200);
    }

    /// Drags the handle to a column of the track.
    void drag(int x) {
        QTest::mousePress(&handle, Qt::LeftButton, {}, QPoint(0, 50));
        moveTo(x);
    }
    void moveTo(int x) { QTest::mouseMove(&handle, handle.mapFrom(&track, QPoint(x, 50))); }
    void letGo() { QTest::mouseRelease(&handle, Qt::LeftButton); }
    static qint64 remembered() { return UserDefaults::standard().integer("QMEffectsViewSize"); }

    QWidget track;
    QWidget panel{&track};
    QMResizeView handle{&panel};
    QSignalSpy hidden{&handle, &QMResizeView::hidePanel};
};

TEST_F(QMResizeViewTest, ChangesTheWidthOfItsPanel) {
    drag(320);
    EXPECT_EQ(panel.geometry(), QRect(320, 0, 280, 100));
    EXPECT_EQ(remembered(), 200);
    letGo();
    EXPECT_EQ(remembered(), 280);
    QTest::keyClick(&handle, Qt::Key_Right);
    EXPECT_EQ(panel.geometry(), QRect(330, 0, 270, 100));
    EXPECT_EQ(remembered(), 270);
    EXPECT_EQ(hidden.size(), 0);
}

TEST_F(QMResizeViewTest, HidesAPanelThatIsTooNarrowButKeepsItsWidth) {
    drag(481);
    EXPECT_EQ(panel.geometry(), QRect(480, 0, 120, 100));
    letGo();
    EXPECT_EQ(hidden.size(), 1);
    EXPECT_EQ(panel.geometry(), QRect(400, 0, 200, 100));
    EXPECT_EQ(remembered(), 200);

    drag(481);
    moveTo(480);
    letGo();
    EXPECT_EQ(hidden.size(), 1);
    EXPECT_EQ(remembered(), 120);
}

TEST_F(QMResizeViewTest, KeepsTheHandleWithinReach) {
    drag(-50);
    EXPECT_EQ(panel.geometry(), track.rect());
    letGo();
}

} // namespace
