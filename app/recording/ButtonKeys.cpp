#include "app/recording/ButtonKeys.h"

#include <QAbstractButton>
#include <QKeyEvent>
#include <algorithm>

void keepFocusFromMouse(QWidget &window) {
    for (auto *button : window.findChildren<QAbstractButton *>())
        if (button->focusPolicy() != Qt::NoFocus)
            button->setFocusPolicy(Qt::TabFocus);
}

static QAbstractButton *buttonWithLetter(const QWidget &window, const QKeySequence &key) {
    const auto buttons = window.findChildren<QAbstractButton *>();
    const auto found = std::ranges::find_if(buttons, [&](const QAbstractButton *button) {
        return button->isVisible() && button->isEnabled() && QKeySequence::mnemonic(button->text()) == key;
    });
    return found == buttons.end() ? nullptr : *found;
}

bool isKeyOfButton(QWidget &window, const QAbstractButton *record, QEvent &event) {
    const bool isAsked = event.type() == QEvent::ShortcutOverride;
    if (!isAsked && event.type() != QEvent::KeyPress)
        return false;
    const QKeyCombination key = static_cast<QKeyEvent &>(event).keyCombination();
    QAbstractButton *letter = buttonWithLetter(window, key);
    const auto *focused = qobject_cast<QAbstractButton *>(window.window()->focusWidget());
    const bool isPress = isAsked && key == QKeyCombination(Qt::Key_Space) && focused && focused != record;
    if (!letter && !isPress)
        return false;
    if (!isAsked)
        letter->click();
    event.accept();
    return true;
}
