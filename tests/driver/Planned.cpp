#include "app/recording/planned/PlannedRecording.h"
#include "app/recording/planned/QMRecordingScheduler.h"
#include "tests/driver/Driver.h"
#include "tests/driver/Lines.h"
#include "tests/support/ComesTrue.h"

/// The scheduler helper isn't started, because the settings of this program are temporary.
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
    if (!comesTrue([&] { return scheduler.scheduleIsRecording(schedule) != nullptr; }, seconds + 5))
        throw Refusal{"It did not begin."};
    if (!comesTrue([&] { return !scheduler.holdsQuit(); }, PlannedRecording::secondsOf(schedule) + 30))
        throw Refusal{"It does not end."};
    driver.waitForWork();
    return {};
}

static const Lines lines = {
    {"plan SECONDS [{\"KEY\": VALUE}]",
     "Plans a recording that begins after that time, and waits until it is saved and open. The keys are\n"
     "those of a schedule, which otherwise is like a new one.",
     plan},
};
