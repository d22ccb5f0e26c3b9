#pragma once

#include <functional>

class QShortcut;
class QWidget;

namespace platform {

/// Returns whether the Tab key can move the focus to a control. This includes the buttons of toolbars, which
/// lack Qt's focus policy for it: with that policy, the first one would get the focus as soon as its window
/// opens.
bool takesFocus(const QWidget &control);

/// Moves the focus to the next or previous control of a window in reading order: row by row, in whatever
/// order they were made. Call this from the window's focusNextPrevChild(). When a control has just been
/// disabled, the window itself gets the focus, so that Space doesn't press the neighbour of the control.
/// Returns false if no control can have the focus.
bool moveFocusAsRead(QWidget &window, bool forwards);

/// Makes Space call a function in a window. If Tab has moved the focus to a button, Space presses the button
/// instead.
QShortcut *useSpace(QWidget &window, const std::function<void()> &act);

/// Keeps the buttons of a window, or of a part of it, from taking the focus when they are clicked, so that
/// Space keeps its meaning.
void keepFocusFromMouse(QWidget &part);

} // namespace platform
