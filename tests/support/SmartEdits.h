#pragma once

#include "framework/base/QMPasteboard.h"
#include "platform/system/UserDefaults.h"

/// How long edits fade; 0: they cut hard. Also empties the clipboard, of which the user would be asked
/// whether it still fits.
inline void setSmartEdits(double milliseconds) {
    QMPasteboard::sharedInstance().clear();
    platform::UserDefaults::standard().setValue("QMSmartEdit", milliseconds > 0);
    platform::UserDefaults::standard().setValue("QMOverlapLength", milliseconds);
}
