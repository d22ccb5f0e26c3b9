/*
 * Shows the window of planned recordings with four of them or with none, and the sheet for one.
 * The plans are maps made by schedule(), which varies name, format, date and repetition and keeps
 * the rest the same. schedulerWith() puts them into the shared scheduler before it builds the
 * window, so the plans of an earlier call do not stay.
 */
#include "tests/gallery/Planned.h"

#include "app/recording/planned/QMEditScheduleController.h"
#include "app/recording/planned/QMRecordingScheduler.h"
#include "app/recording/planned/SchedulerWindow.h"
#include "tests/gallery/Inputs.h"

#include <QCoreApplication>
#include <QListWidget>

static QVariantMap schedule(const QString &name, const QString &format, const QDateTime &date, int repeat) {
    return {{"fileName", name},
            {"formatName", format},
            {"date", date},
            {"repeat", repeat},
            {"duration", 30},
            {"durationUnit", 1},
            {"rate", 44100.0},
            {"depth", 2},
            {"configuration", 3},
            {"path", "/home"},
            {"device", "defaultInput"}};
}

static std::vector<QVariantMap> schedules() {
    // The plans lie around this one moment: two on it, one three years later and one a year
    // earlier. They are not listed in the order of their dates.
    const QDateTime morning(QDate(2027, 6, 22), QTime(7, 0));
    return {schedule("Morning News", "WAVE", morning, QMRecordingScheduler::Weekly),
            schedule("Concert in the town hall, with the choir and the orchestra of both schools", "AIFF",
                     morning.addYears(3), QMRecordingScheduler::Once),
            schedule("Council Meeting", "Velmora", morning.addYears(-1), QMRecordingScheduler::Once),
            schedule("Night Noise", "WAVE", morning, QMRecordingScheduler::Daily)};
}

static QWidget *schedulerWith(const std::vector<QVariantMap> &schedules) {
    QMRecordingScheduler::sharedInstance().setSchedule(schedules);
    // Lets events that the new schedule may have queued run before the window is built.
    QCoreApplication::processEvents();
    auto *window = new SchedulerWindow;
    window->setAttribute(Qt::WA_DeleteOnClose);
    window->show();
    // With an empty list row 0 does not exist, and nothing is chosen.
    window->findChild<QListWidget *>()->setCurrentRow(0);
    return window;
}

QWidget *scheduler() { return schedulerWith(schedules()); }

QWidget *emptyScheduler() { return schedulerWith({}); }

QWidget *plannedRecording() {
    // The plan names the default input, so the studio is put in place before the sheet is built.
    openStudio();
    auto *sheet = new QMEditScheduleController(schedules().front());
    sheet->runNonmodal();
    return sheet;
}
