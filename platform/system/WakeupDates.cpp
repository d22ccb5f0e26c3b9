#include "platform/system/WakeupDates.h"

#include "platform/base/PropertyList.h"
#include "platform/system/Files.h"
#include "platform/system/Folders.h"

#include <QFile>
#include <QFileInfo>
#include <QStandardPaths>
#include <algorithm>

namespace platform {

QString wakeupDatesPath() { return settingsFolder() + "/VelmoraScheduler/WakeupDates.plist"; }

static QList<QDateTime> sortedDates(const QVariantList &values) {
    QList<QDateTime> dates;
    for (const QVariant &value : values)
        if (value.typeId() == QMetaType::QDateTime)
            dates.append(value.toDateTime());
    std::ranges::sort(dates);
    return dates;
}

Result<> writeWakeupDates(const QVariantList &dates) {
    QVariantList sorted;
    for (const QDateTime &date : sortedDates(dates))
        sorted.append(date);
    const auto content = writePropertyList(QVariantMap{{"FormatVersion", 1}, {"QMWakeupDates", sorted}});
    if (!content)
        return content.error();
    if (Result<> made = createPrivateFolder(QFileInfo(wakeupDatesPath()).path()); !made)
        return made;
    return writeFile(wakeupDatesPath(), *content);
}

Result<QList<QDateTime>> readWakeupDates() {
    if (!QFile::exists(wakeupDatesPath()))
        return QList<QDateTime>();
    const auto content = readFile(wakeupDatesPath());
    if (!content)
        return content.error();
    const auto root = readPropertyList(*content);
    if (!root)
        return root.error();
    const bool isList = root->typeId() == QMetaType::QVariantList;
    return sortedDates(isList ? root->toList() : root->toMap()["QMWakeupDates"].toList());
}

PlannedRecordingsLock::PlannedRecordingsLock() :
    _file(QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + "/velmora-pro-planned.lock") {
    _file.setStaleLockTime(0); // the lock is valid as long as its process runs
}

bool PlannedRecordingsLock::take() { return _file.isLocked() || _file.tryLock(); }

} // namespace platform
