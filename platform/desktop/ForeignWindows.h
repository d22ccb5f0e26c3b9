#pragma once

#include <QWindow>

namespace platform {

/// Whether a window can hold that of another program, by its number.
bool canHoldForeignWindows();

/// For a window that holds one of another program: Space and Escape stay with it. All other keys go to the
/// foreign window while the pointer is over it.
void keepKeys(WId window);

/// Qt leaves out that a window gets the focus while a dialog blocks it. When that has closed, the window
/// still has the focus, but none of its menus and shortcuts would hear a key: this tells Qt, if the window
/// has it.
void announceFocus(WId window);

/// Gives the focus to a window at once, past the window manager. Does nothing on Wayland.
void giveFocus(WId window);

} // namespace platform
