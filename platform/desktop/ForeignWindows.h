#pragma once

#include <QWindow>

namespace platform {

/// Returns whether a window of ours can contain a window of another program, given by its number.
bool canHoldForeignWindows();

/// Call this for a window that contains one of another program. Space and Escape then stay with our window;
/// all other keys go to the foreign window while the pointer is over it.
void keepKeys(WId window);

/// Tells Qt that a window has the focus, if it has. Qt misses this while a dialog blocks the window: after
/// the dialog has closed, the menus and shortcuts of the window would react to no key.
void announceFocus(WId window);

/// Makes a visible window belong to another one, above which the desktop then keeps it, or to none. Does
/// nothing on X11, where desktops would only notice it when the window appears.
void floatAbove(QWindow &window, QWindow *owner);

/// Gives the focus to a window at once, past the window manager. Does nothing on Wayland.
void giveFocus(WId window);

} // namespace platform
