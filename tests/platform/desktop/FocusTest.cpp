#include "tests/support/ComesTrue.h"

#include <QApplication>
#include <QDialog>
#include <gtest/gtest.h>

/// As window managers do when it is clicked.
static bool keepsFocusWhile(QWidget &dialog, QWidget &clicked) {
    clicked.activateWindow();
    return comesTrue([&] { return QApplication::activeWindow() == &clicked; }) &&
           comesTrue([&] { return QApplication::activeWindow() == &dialog; });
}

TEST(Focus, StaysInTheDialogThatTheUserHasToAnswer) {
    QWidget document, other;
    QDialog sheet(&document), question(&sheet), alert;
    document.show();
    other.show();
    sheet.open();
    EXPECT_TRUE(keepsFocusWhile(sheet, document));
    question.open();
    EXPECT_TRUE(keepsFocusWhile(question, document));
    EXPECT_TRUE(keepsFocusWhile(question, sheet));
    alert.setModal(true);
    alert.show();
    EXPECT_TRUE(keepsFocusWhile(alert, other));
}
