#include "framework/controls/QMPopUpButton.h"

#include <QMenu>
#include <QSignalSpy>
#include <QTest>
#include <gtest/gtest.h>

namespace {

struct QMPopUpButtonTest : testing::Test {
    QMPopUpButtonTest() {
        menu.addAction("Record to New Track...");
        button.setMenu(&menu);
        button.resize(60, 40);
        button.show();
        QObject::connect(&menu, &QMenu::aboutToShow, [this] {
            ++opened;
            QTimer::singleShot(0, &menu, &QWidget::close);
        });
    }

    /// Lets the timer for a held button end without waiting for it.
    void passHalfASecond() {
        auto *hold = button.findChild<QTimer *>();
        EXPECT_EQ(hold->interval(), 500);
        if (!hold->isActive())
            return;
        hold->stop();
        QMetaObject::invokeMethod(hold, "timeout");
    }

    QPoint inside{10, 20};
    QMenu menu;
    QMPopUpButton button;
    QSignalSpy clicks{&button, &QAbstractButton::clicked};
    int opened = 0;
};

TEST_F(QMPopUpButtonTest, ActsOnAClick) {
    QTest::mouseClick(&button, Qt::LeftButton, {}, inside);
    passHalfASecond();
    EXPECT_EQ(clicks.size(), 1);
    EXPECT_EQ(opened, 0);
}

TEST_F(QMPopUpButtonTest, OpensItsMenuWhenItIsHeld) {
    QTest::mousePress(&button, Qt::LeftButton, {}, inside);
    EXPECT_EQ(opened, 0);
    passHalfASecond();
    EXPECT_EQ(opened, 1);
    QTest::mouseRelease(&button, Qt::LeftButton, {}, inside);
    EXPECT_EQ(clicks.size(), 0);
    QTest::keyClick(&button, Qt::Key_Down);
    EXPECT_EQ(opened, 2);
}

TEST_F(QMPopUpButtonTest, OpensNoMenuOnceThePointerHasMoved) {
    QTest::mousePress(&button, Qt::LeftButton, {}, inside);
    QTest::mouseMove(&button, QPoint(200, 20));
    QTest::mouseMove(&button, inside);
    passHalfASecond();
    EXPECT_EQ(opened, 0);
    QTest::mouseRelease(&button, Qt::LeftButton, {}, inside);
    EXPECT_EQ(clicks.size(), 1);
}

} // namespace
