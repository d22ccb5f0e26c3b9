#pragma once

#include "platform/base/Result.h"

#include <QDateTime>
#include <QList>
#include <QLockFile>

/// What the editor and the scheduler helper, which starts it for planned recordings, know of each other.
namespace platform {

/// A binary property list: "FormatVersion" is 1, and "QMWakeupDates" are the moments at which the editor has
/// to run, the first one first.
QString wakeupDatesPath();

/// Takes what is a date, in any order.
Result<> writeWakeupDates(const QVariantList &dates);
/// None where there is no such file. Reads a mere list of dates, too, and leaves out all else in it.
Result<QList<QDateTime>> readWakeupDates();

/// Held by the editor that carries out the planned recordings: one for each user, and not one for each
/// screen.
class PlannedRecordingsLock {
public:
    PlannedRecordingsLock();
    bool take(); ///< yes also if this holds it already

private:
    QLockFile _file;
};

} // namespace platform
