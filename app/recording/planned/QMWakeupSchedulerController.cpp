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
#include <QTimeZone>

using platform::Result;

QMWakeupSchedulerController &QMWakeupSchedulerController::sharedInstance() {
    static QMWakeupSchedulerController shared;
    return shared;
}

/// Returns the path of the file by which every desktop starts the helper at login.
static QString autostartPath() {
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) +
           "/autostart/com.Quillmarsh.VelmoraPro3.VelmoraScheduler.desktop";
}

/// Quotes a path for a desktop entry: first for its command line, and then for the entry.
static QString quoted(QString path) {
    path.replace(QRegularExpression(R"(([\\"`$]))"), R"(\\1)");
    path.replace('%', "%%").replace('\\', R"(\\)");
    return '"' + path + '"';
}

/// Returns the entry for the helper. An existing one keeps everything but its commands, because the user may
/// have switched it off. Desktops ignore the entry when the program in TryExec has been uninstalled.
static QString autostartEntry(QString entry, const QString &helper) {
    if (!entry.contains("\nExec="))
        entry = QString("[Desktop Entry]\n"
                        "Type=Application\n"
                        "Name=%1\n"
                        "TryExec=\n"
                        "Exec=\n"
                        "NoDisplay=true\n")
                    .arg(QMWakeupSchedulerController::tr("Planned Recordings of Velmora Pro"));
    const auto set = [&entry](const QString &key, const QString &value) {
        const QRegularExpression line('^' + key + "=.*$", QRegularExpression::MultilineOption);
        if (const auto found = line.match(entry); found.hasMatch())
            entry.replace(found.capturedStart(), found.capturedLength(), key + '=' + value);
    };
    set("TryExec", QString(helper).replace('\\', R"(\\)"));
    set("Exec", quoted(helper) + ' ' + QTimeZone::systemTimeZoneId());
    return entry;
}

Result<> QMWakeupSchedulerController::ensureSchedulerRegistered(const QString &helper) {
    const QByteArray old = platform::readFile(autostartPath()).value_or(QByteArray());
    const QByteArray entry = autostartEntry(QString::fromUtf8(old), helper).toUtf8();
    if (entry == old)
        return {};
    const QString folder = QFileInfo(autostartPath()).path();
    if (!QDir().mkpath(folder))
        return platform::errorWithText(tr("The folder %1 can't be made.").arg(folder));
    return platform::writeFile(autostartPath(), entry);
}

Result<> QMWakeupSchedulerController::setWakeupDates(const QVariantList &dates) {
    if (const auto old = platform::readWakeupDates(); dates.isEmpty() && old && old->isEmpty())
        return {}; // most users don't plan recordings
    if (Result<> written = platform::writeWakeupDates(dates); !written)
        return written;
    const auto helper = platform::ChildTool::find("velmora-scheduler");
    if (dates.isEmpty())
        QFile::remove(autostartPath());
    else if (!helper)
        return helper.error();
    else if (Result<> registered = ensureSchedulerRegistered(*helper); !registered)
        return registered;
    // The new helper replaces a running one, and quits if there are no dates.
    if (helper && !QProcess::startDetached(*helper, {QTimeZone::systemTimeZoneId()}))
        return platform::errorWithText(tr("%1 can't be started.").arg(*helper));
    return {};
}
