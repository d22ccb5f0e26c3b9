/*
 * Computes how many frames an edit's crossfade takes from two user settings.
 */
#include "framework/model/QMSmartEdits.h"

#include "platform/system/UserDefaults.h"

#include <algorithm>
#include <cmath>

int64_t QMSmartEdits::lengthForRate(double rate) {
    const platform::UserDefaults &defaults = platform::UserDefaults::standard();
    if (!defaults.boolean("QMSmartEdit"))
        return 0;
    const double milliseconds = defaults.number("QMOverlapLength");
    // Half the time in frames: 20 ms at 44100 Hz give 441.
    return std::clamp<int64_t>(std::llround(milliseconds * rate / 2000), 0, 100'000);
}
