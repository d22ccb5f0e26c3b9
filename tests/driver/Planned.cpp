#include "app/recording/planned/PlannedRecording.h"
#include "app/recording/planned/QMRecordingScheduler.h"
#include "tests/driver/Driver.h"
#include "tests/driver/Lines.h"

#include <QCoreApplication>
#include <QElapsedTimer>

static bool waitUntil(double seconds, const std::function<bool()> &isSo) {
    QElapsedTimer time;
    for (time.start(); !isSo() && double(time.elapsed()) < seconds * 1000;)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
    return isSo();
}

/// No helper hears of it: this program's settings go with it.
static QMRecordingScheduler &startedScheduler() {
    static QMRecordingScheduler &scheduler = [&]() -> QMRecordingScheduler & {
        QMRecordingScheduler::sharedInstance().start(
            [](const QVariantList &) { return platform::Result<>(); });
        return QMRecordingScheduler::sharedInstance();
    }();
    return scheduler;
}

static QString plan(Driver &driver, Words &words) {
    const auto seconds = double(words.number("Seconds"));
    QMRecordingScheduler &scheduler = startedScheduler();
    QVariantMap schedule = scheduler.newSchedule();
    schedule["date"] = QDateTime::currentDateTime().addMSecs(int64_t(1000 * seconds));
    schedule.insert(words.json().toMap());
    scheduler.setSchedule({schedule});
    if (!waitUntil(seconds + 5, [&] { return scheduler.scheduleIsRecording(schedule) != nullptr; }))
        throw Refusal{"It did not begin."};
    if (!waitUntil(PlannedRecording::secondsOf(schedule) + 30, [&] { return !scheduler.holdsQuit(); }))
        throw Refusal{"It does not end."};
    driver.waitForWork();
    return {};
}

static const Lines lines = {
    {"plan SECONDS [{\"KEY\": VALUE}]",
     "Plans a recording that begins in so many seconds, and waits until it is saved and open. Keys are those "
     "of "
     "a schedule; what isn't named is as in a new one.",
     plan},
};
