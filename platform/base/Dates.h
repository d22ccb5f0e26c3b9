#pragma once

#include <QDateTime>
#include <algorithm>

namespace platform {

/// Returns the next time at which the minute is a multiple of minutes: with 5, 12:07 becomes 12:10, and 12:10
/// becomes 12:15. Values below 1 count as 1.
inline QDateTime roundedDate(const QDateTime &time, int minutes) {
    const int step = std::max(minutes, 1);
    const int left = 60 * (step - time.time().minute() % step) - time.time().second();
    return time.addMSecs(1000 * left - time.time().msec());
}

// The formats in which the user reads and types dates, for QLocale::toString and date fields:

QString dateFormat(); ///< with a short month and without the day of the week, as in "Mar 9, 2027"
QString timeFormat(); ///< in minutes, as in "8:30 PM"

} // namespace platform
