#pragma once

#include <QObject>

class QAbstractButton;
class QKeyEvent;
class QWidget;

/// Makes the mouse leave the focus where it is when it presses a button of a window that records, so that
/// Space goes on doing what it did.
void keepFocusFromMouse(QWidget &window);

/// Lets the buttons of such a window have their keys before shortcuts, the menu bar, and the field with the
/// focus: their letters, and Space for the one with the focus. The button that records has a shortcut for
/// Space, which acts as soon as the key is down.
class ButtonKeys : public QObject {
public:
    ButtonKeys(QWidget *window, const QAbstractButton *record);
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    QAbstractButton *buttonWithLetter(const QKeyEvent &event) const;
    bool isPressed(const QObject *button, const QKeyEvent &event) const;

    QWidget *const _window;
    const QAbstractButton *const _record;
};
