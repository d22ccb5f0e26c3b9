#include "tests/support/ComesTrue.h"

#include <QApplication>
#include <QDialog>
#include <QLineEdit>
#include <QMainWindow>
#include <QMenuBar>
#include <QPushButton>
#include <QRadioButton>
#include <QTest>
#include <QToolButton>
#include <QToolTip>
#include <QWindow>
#include <gtest/gtest.h>

/// Gives the focus to a clicked window, as window managers do. Returns true if the dialog gets it back.
static bool keepsFocusWhile(const QWidget &dialog, QWidget &clicked) {
    bool hadFocus = false;
    const QObject watcher;
    QObject::connect(qApp, &QApplication::focusWindowChanged, &watcher,
                     [&](const QWindow *window) { hadFocus |= window == clicked.windowHandle(); });
    clicked.activateWindow();
    return comesTrue([&] { return hadFocus && QApplication::activeWindow() == &dialog; });
}

TEST(Focus, StaysInTheDialogThatTheUserHasToAnswer) {
    QWidget document, other;
    QDialog sheet(&document), question(&sheet), notice(&document), alert;
    document.show();
    other.show();
    sheet.open();
    EXPECT_TRUE(keepsFocusWhile(sheet, document));
    question.open();
    EXPECT_TRUE(keepsFocusWhile(question, document));
    EXPECT_TRUE(keepsFocusWhile(question, sheet));
    notice.open();
    EXPECT_TRUE(keepsFocusWhile(notice, document));
    EXPECT_TRUE(keepsFocusWhile(notice, sheet));
    alert.setModal(true);
    alert.show();
    EXPECT_TRUE(keepsFocusWhile(alert, other));
}

/// A window manager may give the focus to a window that opened behind the others, or to a palette.
TEST(Focus, GoesToTheWindowThatTheUserSeesWhenAnotherCloses) {
    QWidget behind, seen, closed, last, palette(nullptr, Qt::Tool);
    palette.setAttribute(Qt::WA_ShowWithoutActivating);
    for (QWidget *window : {&palette, &behind, &seen, &closed, &last}) {
        window->show();
        window->activateWindow();
        ASSERT_TRUE(comesTrue([&] { return window->isActiveWindow(); }));
    }
    last.close();
    palette.activateWindow();
    EXPECT_TRUE(comesTrue([&] { return closed.isActiveWindow(); }));
    behind.setAttribute(Qt::WA_ShowWithoutActivating);
    closed.close();
    behind.activateWindow();
    EXPECT_TRUE(comesTrue([&] { return seen.isActiveWindow(); }));
    seen.close();
    behind.activateWindow();
    EXPECT_TRUE(comesTrue([&] { return behind.isActiveWindow(); })) << "there is no other";
}

TEST(Focus, GoesToAWindowThatIsClicked) {
    QWidget front, clicked;
    QMenu menu;
    menu.addAction("Cut");
    for (QWidget *window : {&clicked, &front}) {
        window->show();
        window->activateWindow();
        ASSERT_TRUE(comesTrue([&] { return window->isActiveWindow(); }));
    }
    QTest::mouseClick(&clicked, Qt::LeftButton);
    EXPECT_TRUE(clicked.isActiveWindow()) << "before the desktop gives it the focus";
    QToolTip::showText(QPoint(), "Help", &clicked);
    for (QWidget *tip : QApplication::topLevelWidgets())
        if (tip->windowType() == Qt::ToolTip)
            QTest::mouseClick(tip, Qt::LeftButton);
    EXPECT_TRUE(clicked.isActiveWindow()) << "its keys still work";

    menu.popup(QPoint());
    front.activateWindow();
    EXPECT_TRUE(comesTrue([&] { return front.isActiveWindow(); })) << "while a menu is open";
}

TEST(Focus, IsMarkedInWindowsThatAKeyOpens) {
    QWidget document;
    document.show();
    for (const bool byKey : {true, false}) {
        if (byKey)
            QTest::keyClick(&document, Qt::Key_F5);
        else
            QTest::mouseClick(&document, Qt::LeftButton);
        QWidget opened;
        opened.show();
        EXPECT_EQ(opened.testAttribute(Qt::WA_KeyboardFocusChange), byKey);
    }
}

TEST(Focus, GoesBackToThePaletteThatCausedAnAlert) {
    QWidget document, palette(nullptr, Qt::Tool);
    for (QWidget *window : {&document, &palette}) {
        window->show();
        window->activateWindow();
        ASSERT_TRUE(comesTrue([&] { return window->isActiveWindow(); }));
    }
    QDialog ofNobody, ofDocument(&document);
    for (QDialog *alert : {&ofNobody, &ofDocument}) {
        alert->open();
        ASSERT_TRUE(comesTrue([&] { return alert->isActiveWindow(); }));
        alert->accept();
        EXPECT_TRUE(comesTrue([&] { return palette.isActiveWindow(); }));
    }
}

TEST(Focus, LeavesTheMenuBarWithEscape) {
    QMainWindow window;
    auto *text = new QLineEdit;
    window.setCentralWidget(text);
    QMenu *menu = window.menuBar()->addMenu("&File");
    QMenu *submenu = menu->addMenu("Recent");
    submenu->addAction("Song");
    window.show();
    window.activateWindow();
    ASSERT_TRUE(comesTrue([&] { return window.isActiveWindow(); }));
    text->setFocus();
    QTest::keyClick(&window, Qt::Key_F, Qt::AltModifier);
    ASSERT_EQ(QApplication::activePopupWidget(), menu);
    menu->setActiveAction(submenu->menuAction());
    QTest::keyClick(menu, Qt::Key_Right);
    ASSERT_EQ(QApplication::activePopupWidget(), submenu);
    QTest::keyClick(submenu, Qt::Key_Escape);
    EXPECT_EQ(QApplication::activePopupWidget(), menu);
    QTest::keyClick(menu, Qt::Key_Escape);
    EXPECT_FALSE(QApplication::activePopupWidget());
    EXPECT_TRUE(text->hasFocus());
}

TEST(Focus, LetsReturnPressItsButtonAndTheDefaultOneFromAChoice) {
    const auto pressed = [](QWidget &&window, QAbstractButton *focused, bool hasDefault) {
        std::string buttons;
        focused->setParent(&window);
        QPushButton other(&window);
        other.setAutoDefault(false);
        other.setDefault(hasDefault);
        QObject::connect(focused, &QAbstractButton::clicked, [&] { buttons += "focused"; });
        QObject::connect(&other, &QAbstractButton::clicked, [&] { buttons += "default"; });
        window.show();
        QTest::keyClick(focused, Qt::Key_Return);
        return buttons;
    };
    const auto plain = [] {
        auto *button = new QPushButton;
        button->setAutoDefault(false);
        return button;
    };
    /// On some desktops, Qt lets Return press all buttons.
    struct Eager : QRadioButton {
        void keyPressEvent(QKeyEvent *) override { click(); }
    };
    EXPECT_EQ(pressed(QWidget(), plain(), false), "focused");
    EXPECT_EQ(pressed(QWidget(), new QToolButton, false), "focused");
    EXPECT_EQ(pressed(QDialog(), plain(), false), "focused");
    EXPECT_EQ(pressed(QDialog(), plain(), true), "focused");
    EXPECT_EQ(pressed(QDialog(), new QToolButton, true), "focused");
    EXPECT_EQ(pressed(QDialog(), new Eager, true), "default");
    EXPECT_EQ(pressed(QDialog(), new QPushButton, false), "focused") << "once";
}
