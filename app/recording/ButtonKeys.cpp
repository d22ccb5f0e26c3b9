#include "app/recording/ButtonKeys.h"

#include <QAbstractButton>
#include <QApplication>
#include <QKeyEvent>
#include <algorithm>

void keepFocusFromMouse(QWidget &window) {
    for (auto *button : window.findChildren<QAbstractButton *>())
        if (button->focusPolicy() != Qt::NoFocus)
            button->setFocusPolicy(Qt::TabFocus);
}

/// Filters the events of the whole application, because lists and number fields would otherwise take letters
/// as text.
ButtonKeys::ButtonKeys(QWidget *window, const QAbstractButton *record) :
    QObject(window), _window(window), _record(record) {
    qApp->installEventFilter(this);
}

QAbstractButton *ButtonKeys::buttonWithLetter(const QKeyEvent &event) const {
    const auto buttons = _window->findChildren<QAbstractButton *>();
    const auto found = std::ranges::find_if(buttons, [&](const QAbstractButton *button) {
        return button->isVisible() && button->isEnabled() &&
               QKeySequence::mnemonic(button->text()) == event.keyCombination();
    });
    return found == buttons.end() ? nullptr : *found;
}

bool ButtonKeys::isPressed(const QObject *button, const QKeyEvent &event) const {
    return event.keyCombination() == QKeyCombination(Qt::Key_Space) && button != _record &&
           qobject_cast<const QAbstractButton *>(button);
}

bool ButtonKeys::eventFilter(QObject *object, QEvent *event) {
    const bool isAsked = event->type() == QEvent::ShortcutOverride;
    if (!isAsked && event->type() != QEvent::KeyPress)
        return false;
    const auto *widget = qobject_cast<const QWidget *>(object);
    if (!widget || (widget != _window && !_window->isAncestorOf(widget)))
        return false;
    const auto &key = static_cast<const QKeyEvent &>(*event);
    QAbstractButton *letter = buttonWithLetter(key);
    if (!letter && !(isAsked && isPressed(object, key)))
        return false;
    if (!isAsked && !key.isAutoRepeat())
        letter->click();
    event->accept();
    return true;
}
