#pragma once

class QAbstractButton;
class QEvent;
class QWidget;

/// Makes the mouse leave the focus where it is when it presses a button of a window that records, so that
/// Space goes on doing what it did.
void keepFocusFromMouse(QWidget &window);

/// Lets the buttons of such a window have their keys before shortcuts and the menu bar: their letters, and
/// Space for the one with the focus. The button that records has a shortcut for Space, which acts as soon as
/// the key is down. The window calls this with each event, and returns true if it does.
bool isKeyOfButton(QWidget &window, const QAbstractButton *record, QEvent &event);
