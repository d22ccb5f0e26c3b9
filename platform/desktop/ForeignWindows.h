#pragma once

#include <QWidget>

class QKeyEvent;

namespace platform {

/// Returns whether a window of ours can contain a window of another program, given by its number.
bool canHoldForeignWindows();

/// Call this for a window that contains one of another program. Space and Escape then stay with our window;
/// all other keys go to the foreign window while the pointer is over it.
void keepKeys(WId window);

/// Returns the key of an event. For a letter of another alphabet, such as a Russian one, this is the Latin
/// letter on the same key in the user's other keyboard layouts, as Qt has it for shortcuts.
int latinKey(const QKeyEvent &event);

/// Gives the focus to a window at once, past the window manager.
void giveFocus(WId window);

/// Makes a visible palette belong to another window. Qt tells this to the desktop only when a window appears.
void keepAbove(WId palette, WId window);

/// Call this for a palette before it appears. KDE would otherwise show it in the taskbar as a window that
/// demands attention, because it doesn't take the focus.
void leaveOutOfTaskbar(WId window);

/// Brings a window to the front because of something that the user has done in another program. Some desktops
/// refuse this to Qt, since it names the time of the last click or key in our own windows.
void bringToFront(QWidget &window);

} // namespace platform
