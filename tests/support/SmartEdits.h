#pragma once

#include "framework/base/QMPasteboard.h"
#include "platform/system/UserDefaults.h"

/// Sets the length of crossfades at edits; with 0, edits cut without fades. Also clears the pasteboard,
/// because the editor would otherwise ask whether its content still fits.
inline void setSmartEdits(double milliseconds) {
    QMPasteboard::sharedInstance().clear();
    platform::UserDefaults::standard().setValue("QMSmartEdit", milliseconds > 0);
    platform::UserDefaults::standard().setValue("QMOverlapLength", milliseconds);
}
