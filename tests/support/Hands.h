#pragma once

#include "tests/support/ComesTrue.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDropEvent>
#include <QMenu>
#include <QMenuBar>
#include <QMimeData>
#include <QPointer>
#include <QRegularExpression>
#include <QTest>
#include <QTimer>
#include <QUrl>
#include <gtest/gtest.h>

/// The actions of a user in a window. Events are sent to the window, as the desktop does it, so a button that
/// is covered or blocked by a dialog can't be clicked.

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

/// Clicks the visible button with this title, which is given without mnemonics.
inline void click(QWidget *window, const QString &title) {
    for (auto *button : window->findChildren<QAbstractButton *>())
        if (button->isVisible() && button->text().remove('&') == title)
            return click(button);
    ADD_FAILURE() << "There is no button " << title.toStdString();
}

/// Returns the entry of a menu or a menu bar with this title, which is given without mnemonics.
inline QAction *entryOf(const QWidget &menu, const QString &title) {
    static const QRegularExpression mnemonic("&(.)");
    QStringList others;
    for (QAction *action : menu.actions()) {
        others += action->text().section('\t', 0, 0).replace(mnemonic, "\\1"); // followed by its key
        if (others.last() == title)
            return action;
    }
    ADD_FAILURE() << title.toStdString() << " is not among " << others.join(", ").toStdString();
    return nullptr;
}

/// Chooses an entry of the open menu.
inline void choose(const QString &title) {
    auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
    ASSERT_TRUE(menu);
    QAction *action = entryOf(*menu, title);
    if (!action)
        return void(menu->close());
    const QPointer submenu = action->menu();
    menu->setActiveAction(action);
    QTest::keyClick(menu, Qt::Key_Return); // newer versions of Qt ignore a click without a real mouse
    EXPECT_TRUE(!submenu || comesTrue([&] { return submenu->isVisible(); })) << "in a moment";
}

/// Chooses an entry of the window's menu bar.
inline void choose(QWidget &window, const QString &menu, const QString &title) {
    auto *bar = window.findChild<QMenuBar *>();
    ASSERT_TRUE(bar);
    QAction *action = entryOf(*bar, menu);
    ASSERT_TRUE(action);
    QTest::mouseClick(bar, Qt::LeftButton, {}, bar->actionGeometry(action).center());
    choose(title);
}

/// Chooses an entry from the menu of a button, which blocks until the menu closes.
inline void choose(QAbstractButton *button, const QString &title) {
    QTimer::singleShot(0, button, [title] { choose(title); });
    click(button);
}

/// Drops files onto a widget. Like a file manager, it sends the events to the window, which finds the widget.
inline void drop(QWidget *target, const QStringList &paths) {
    QMimeData data;
    QList<QUrl> urls;
    for (const QString &path : paths)
        urls += QUrl::fromLocalFile(path);
    data.setUrls(urls);
    const QPoint place = target->mapTo(target->window(), target->rect().center());
    QWindow *window = target->window()->windowHandle();
    QDragEnterEvent enter(place, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, {});
    QCoreApplication::sendEvent(window, &enter);
    QDropEvent drop(place, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, {});
    QCoreApplication::sendEvent(window, &drop);
    EXPECT_TRUE(drop.isAccepted());
}

/// Replaces the content of the field with the focus by a text.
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

/// Returns the sheet or alert that was opened last.
inline QWidget *dialogInFront() { return QApplication::activeModalWidget(); }
