#include "tests/support/ComesTrue.h"

#include <QApplication>
#include <QDialog>
#include <QTest>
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

/// A window manager may give the focus to a window that opened behind the others.
TEST(Focus, GoesToTheWindowThatTheUserSeesWhenAnotherCloses) {
    QWidget behind, seen, closed;
    for (QWidget *window : {&behind, &seen, &closed}) {
        window->show();
        window->activateWindow();
        ASSERT_TRUE(comesTrue([&] { return window->isActiveWindow(); }));
    }
    behind.setAttribute(Qt::WA_ShowWithoutActivating);
    closed.close();
    behind.activateWindow();
    EXPECT_TRUE(comesTrue([&] { return seen.isActiveWindow(); }));
    seen.close();
    behind.activateWindow();
    EXPECT_TRUE(comesTrue([&] { return behind.isActiveWindow(); })) << "there is no other";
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
