#include "helpers/scheduler/QMVelmoraScheduler.h"

#include "platform/base/Log.h"
#include "platform/system/ChildTool.h"

#include <QCoreApplication>
#include <QProcess>
#include <QStandardPaths>
#include <QTimeZone>
#include <algorithm>
#include <chrono>
#include <csignal>

using namespace std::chrono_literals;
using platform::logger;

/// The time before a recording at which the editor is started, and the interval in which this is checked from
/// then on.
static constexpr std::chrono::milliseconds Before = 90s, BetweenChecks = 10s;
/// The longest time between two checks, because nothing reports that the machine has changed its time zone.
static constexpr std::chrono::milliseconds MostWait = 15min;

QMVelmoraScheduler::QMVelmoraScheduler(const QByteArray &timeZone) :
    _timeZone(timeZone),
    _lock(QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + "/velmora-scheduler.lock") {
    _lock.setStaleLockTime(0); // the lock is valid as long as its process runs
    connect(&_timer, &platform::ClockTimer::timeout, this, [this] {
        if (!reloadAndArmTimer())
            QCoreApplication::quit();
    });
}

bool QMVelmoraScheduler::replaceRunning() {
    if (_lock.tryLock())
        return true;
    qint64 process = 0;
    QString machine, program;
    if (_lock.getLockInfo(&process, &machine, &program) && process > 0)
        kill(pid_t(process), SIGTERM);
    return _lock.tryLock(5000);
}

/// A file that can't be read counts as empty: the editor writes it again.
static QList<QDateTime> readDates() {
    const auto dates = platform::readWakeupDates();
    if (dates)
        return *dates;
    qCWarning(logger) << "Error reading wake-up times:" << dates.error().text;
    return {};
}

bool QMVelmoraScheduler::reloadAndArmTimer() {
    const QList<QDateTime> dates = readDates();
    const QDateTime now = QDateTime::currentDateTimeUtc();
    const auto next = std::ranges::upper_bound(dates, now);

    // The editor removes each date as soon as it has come. A past date that is still there was missed, and
    // the editor tells the user.
    const bool isElsewhere = !_timeZone.isEmpty() && _timeZone != QTimeZone::systemTimeZoneId();
    if ((next != dates.begin() || isElsewhere) && !std::exchange(_hasAskedForDates, true))
        ensureMainAppRunning();
    if (next == dates.end()) {
        qCInfo(logger) << "WakeupHelper: no future wake-up dates.";
        return false;
    }
    const std::chrono::milliseconds left(now.msecsTo(*next));
    if (left > Before) {
        const QDateTime check = std::min(next->addDuration(-Before), now.addDuration(MostWait));
        _timer.start(check);
        qCDebug(logger) << "WakeupHelper: next check armed for" << check;
    } else {
        ensureMainAppRunning();
        _timer.start(now.addDuration(left > BetweenChecks ? BetweenChecks : left + 1s));
    }
    return true;
}

/// If an editor is already running, a new one ends at once.
void QMVelmoraScheduler::ensureMainAppRunning() {
    if (!platform::PlannedRecordingsLock().take())
        return;
    const auto editor = platform::ChildTool::find("velmora-pro");
    if (!editor)
        qCWarning(logger) << "WakeupHelper: could not locate main app.";
    else if (QProcess::startDetached(*editor, {"--hidden"}))
        qCInfo(logger) << "WakeupHelper: launched main app.";
    else
        qCWarning(logger) << "WakeupHelper: could not launch main app:" << *editor;
}

#include "moc_QMVelmoraScheduler.cpp"
