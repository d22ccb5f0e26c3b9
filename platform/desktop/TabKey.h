#pragma once

#include <functional>

class QWidget;

namespace platform {

/// Whether the Tab key can bring the focus there. The buttons of toolbars never have it by themselves, or the
/// first one would have it as soon as its window opens.
bool takesFocus(const QWidget &control);

/// Moves the focus to the next control of a window, or to the one before, in the order in which one reads:
/// row by row, in whatever order they were made. To be called by its focusNextPrevChild(). A control that has
/// just been disabled gives the focus to the window itself, so that Space doesn't press its neighbour. No:
/// nothing can have the focus.
bool moveFocusAsRead(QWidget &window, bool forwards);

/// Space does that in the window. Where Tab has brought the focus to a button, it presses the button.
void useSpace(QWidget &window, const std::function<void()> &act);

} // namespace platform
