#pragma once

#include <QWindow>

namespace platform {

/// Whether a window can hold that of another program, by its number.
bool canHoldForeignWindows();

/// For a window that holds one of another program: Space and Escape stay with it. All other keys go to the
/// foreign window while the pointer is over it.
void keepKeys(WId window);

} // namespace platform
