#pragma once

#include <QDateTime>
#include <algorithm>

namespace platform {

/// Moves a time on to the next minute that is a multiple of some, in its hour: 12:07 and 12:10 by 5 become
/// 12:10 and 12:15. No minutes count as one.
inline QDateTime roundedDate(const QDateTime &time, int minutes) {
    const int step = std::max(minutes, 1);
    const int left = 60 * (step - time.time().minute() % step) - time.time().second();
    return time.addMSecs(1000 * left - time.time().msec());
}

} // namespace platform
