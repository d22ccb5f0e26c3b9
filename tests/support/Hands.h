#pragma once

#include "tests/support/ComesTrue.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMenu>
#include <QRegularExpression>
#include <QTest>
#include <gtest/gtest.h>

/// What a user does with a window, sent to the window as the desktop does it: a button that is covered or
/// held up by a dialog can't be reached.

/// Opens a window, or brings it to the front.
inline void activate(QWidget &window) {
    window.show();
    window.activateWindow();
    EXPECT_TRUE(comesTrue([&] { return QApplication::activeWindow() == &window; }));
}

inline void click(QWidget *widget) {
    const QPoint place = widget->mapTo(widget->window(), widget->rect().center());
    QTest::mouseClick(widget->window()->windowHandle(), Qt::LeftButton, {}, place);
    QCoreApplication::processEvents();
}

/// Clicks the visible button with this title; marks of keys don't count.
inline void click(QWidget *window, const QString &title) {
    for (auto *button : window->findChildren<QAbstractButton *>())
        if (button->isVisible() && button->text().remove('&') == title)
            return click(button);
    ADD_FAILURE() << "There is no button " << title.toStdString();
}

/// Chooses from the menu that is open.
inline void choose(const QString &title) {
    static const QRegularExpression mnemonic("&(.)");
    auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
    ASSERT_TRUE(menu);
    for (QAction *action : menu->actions()) {
        if (action->text().replace(mnemonic, "\\1") != title)
            continue;
        QTest::mouseClick(menu, Qt::LeftButton, {}, menu->actionGeometry(action).center());
        return;
    }
    ADD_FAILURE() << "There is no entry " << title.toStdString();
    menu->close();
}

/// Types into the field with the focus, in place of what it holds.
inline void type(const QString &text, Qt::Key end = Qt::Key_unknown) {
    QWidget *field = QApplication::focusWidget();
    ASSERT_TRUE(field);
    QTest::keyClick(field, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClicks(field, text);
    if (end != Qt::Key_unknown)
        QTest::keyClick(field, end);
    QCoreApplication::processEvents();
}

inline void type(QWidget *field, const QString &text, Qt::Key end = Qt::Key_unknown) {
    activate(*field->window());
    field->setFocus();
    type(text, end);
}

/// The sheet or alert that came last.
inline QWidget *dialogInFront() { return QApplication::activeModalWidget(); }
