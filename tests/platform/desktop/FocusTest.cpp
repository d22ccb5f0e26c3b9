#include "tests/support/ComesTrue.h"

#include <QApplication>
#include <QDialog>
#include <QWindow>
#include <gtest/gtest.h>

/// As window managers do when it is clicked.
static bool keepsFocusWhile(QWidget &dialog, QWidget &clicked) {
    QObject watch;
    bool hadFocus = false;
    QObject::connect(qApp, &QApplication::focusWindowChanged, &watch,
                     [&](const QWindow *now) { hadFocus |= now == clicked.windowHandle(); });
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
