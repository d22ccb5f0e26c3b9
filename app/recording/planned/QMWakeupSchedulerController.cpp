#include "app/recording/planned/QMWakeupSchedulerController.h"

#include "platform/base/Errors.h"
#include "platform/system/ChildTool.h"
#include "platform/system/Files.h"
#include "platform/system/WakeupDates.h"

#include <QDir>
#include <QFile>
#include <QProcess>
#include <QRegularExpression>
#include <QStandardPaths>

using platform::Result;

QMWakeupSchedulerController &QMWakeupSchedulerController::sharedInstance() {
    static QMWakeupSchedulerController shared;
    return shared;
}

/// Where every desktop looks for what it starts at each login.
static QString autostartPath() {
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) +
           "/autostart/com.Quillmarsh.VelmoraPro3.VelmoraScheduler.desktop";
}

/// A path as a desktop entry has it: quoted for its command line, and then again for the entry.
static QString quoted(QString path) {
    path.replace(QRegularExpression(R"(([\\"`$]))"), R"(\\1)");
    path.replace('%', "%%").replace('\\', R"(\\)");
    return '"' + path + '"';
}

static QString autostartEntry(const QString &helper) {
    return QString("[Desktop Entry]\n"
                   "Type=Application\n"
                   "Name=%1\n"
                   "Exec=%2\n"
                   "NoDisplay=true\n")
        .arg(QMWakeupSchedulerController::tr("Planned Recordings of Velmora Pro"), quoted(helper));
}

/// An entry for this helper stays as it is: the user may have switched it off.
Result<> QMWakeupSchedulerController::ensureSchedulerRegistered(const QString &helper) {
    const auto old = platform::readFile(autostartPath());
    if (old && old->contains(("Exec=" + quoted(helper) + '\n').toUtf8()))
        return {};
    if (!QDir().mkpath(QFileInfo(autostartPath()).path()))
        return platform::errorWithText(
            tr("The folder %1 can't be made.").arg(QFileInfo(autostartPath()).path()));
    return platform::writeFile(autostartPath(), autostartEntry(helper).toUtf8());
}

Result<> QMWakeupSchedulerController::setWakeupDates(const QVariantList &dates) {
    if (dates.isEmpty() && !QFile::exists(platform::wakeupDatesPath()))
        return {}; // nobody has ever planned anything
    if (Result<> written = platform::writeWakeupDates(dates); !written)
        return written;
    const auto helper = platform::ChildTool::find("velmora-scheduler");
    if (dates.isEmpty())
        QFile::remove(autostartPath());
    else if (!helper)
        return helper.error();
    else if (Result<> registered = ensureSchedulerRegistered(*helper); !registered)
        return registered;
    // It takes the place of the one that runs, and ends where there are no dates.
    if (helper && !QProcess::startDetached(*helper, {}))
        return platform::errorWithText(tr("%1 can't be started.").arg(*helper));
    return {};
}
