#include "platform/desktop/TabKey.h"

#include "tests/support/Hands.h"

#include <QPushButton>
#include <QSlider>
#include <QToolBar>

using namespace platform;

namespace {

/// Tests with a window whose controls were made in another order than that in which one reads them. The
/// slider lies a little lower than the buttons beside it.
struct TabKeyTest : testing::Test {
    struct Window : QWidget {
        bool focusNextPrevChild(bool next) override { return moveFocusAsRead(*this, next); }
    };

    TabKeyTest() {
        below.setGeometry(0, 100, 80, 30);
        right.setGeometry(200, 0, 80, 30);
        middle.setGeometry(100, 8, 80, 20);
        bar.setGeometry(0, 0, 80, 30);
        bar.addAction("Left");
        useSpace(window, [this] { ++played; });
        for (QAbstractButton *button : {&below, &right}) {
            button->setFocusPolicy(Qt::TabFocus);
            QObject::connect(button, &QAbstractButton::clicked, &window, [this] { ++pressed; });
        }
        activate(window);
    }
    void press(int key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClick(window.windowHandle(), Qt::Key(key), modifiers);
    }

    Window window;
    QPushButton below{&window}, right{&window};
    QSlider middle{Qt::Horizontal, &window};
    QToolBar bar{&window};
    int played = 0, pressed = 0;
};

TEST_F(TabKeyTest, GoesThroughAWindowAsOneReadsIt) {
    QWidget *const left = bar.widgetForAction(bar.actions().first());
    for (int round = 0; round < 2; ++round)
        for (QWidget *control : QWidgetList{left, &middle, &right, &below}) {
            press(Qt::Key_Tab);
            EXPECT_EQ(window.focusWidget(), control);
        }
    press(Qt::Key_Backtab, Qt::ShiftModifier);
    EXPECT_EQ(window.focusWidget(), &right);
}

TEST_F(TabKeyTest, GoesThroughTheButtonsBesideAListBeforeThoseBelow) {
    middle.setGeometry(0, 0, 80, 100); // as high as all controls beside it together
    bar.setGeometry(100, 0, 80, 30);
    right.setGeometry(100, 40, 80, 30);
    below.setGeometry(0, 110, 80, 30);
    for (QWidget *control :
         QWidgetList{&middle, bar.widgetForAction(bar.actions().first()), &right, &below}) {
        press(Qt::Key_Tab);
        EXPECT_EQ(window.focusWidget(), control);
    }
}

TEST_F(TabKeyTest, LetsSpacePressOnlyWhatItHasReached) {
    press(Qt::Key_Space);
    QTest::mouseClick(&right, Qt::LeftButton);
    press(Qt::Key_Space);
    EXPECT_EQ(played, 2);
    EXPECT_EQ(pressed, 1) << "by the mouse";
    right.setFocus(Qt::TabFocusReason);
    press(Qt::Key_Space);
    EXPECT_EQ(played, 2);
    EXPECT_EQ(pressed, 2);
    right.setEnabled(false);
    press(Qt::Key_Space);
    EXPECT_EQ(played, 3) << "the next button would have been pressed";
}

} // namespace
