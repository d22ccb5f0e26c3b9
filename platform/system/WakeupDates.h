#pragma once

#include "platform/base/Result.h"

#include <QDateTime>
#include <QList>
#include <QLockFile>

/// The file through which the editor tells the scheduler helper when to start it for planned recordings.
namespace platform {

/// Returns the path of a binary property list: "FormatVersion" is 1, and "QMWakeupDates" contains the times
/// at which the editor has to run, in their order.
QString wakeupDatesPath();

/// Writes the dates of a list, in any order. Items that aren't dates are ignored.
Result<> writeWakeupDates(const QVariantList &dates);
/// Returns an empty list if the file is missing. Also reads a plain list of dates, and ignores items that
/// aren't dates.
Result<QList<QDateTime>> readWakeupDates();

/// Held by the one editor that carries out the planned recordings: one for each user, not one for each
/// screen.
class PlannedRecordingsLock {
public:
    PlannedRecordingsLock();
    bool take(); ///< returns true also if this object holds the lock already

private:
    QLockFile _file;
};

} // namespace platform
