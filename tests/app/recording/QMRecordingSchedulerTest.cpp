#include "app/recording/planned/QMRecordingScheduler.h"
#include "app/document/QMSoundDocument.h"
#include "app/recording/planned/PlannedRecording.h"
#include "app/recording/planned/QMEditScheduleController.h"
#include "app/recording/planned/QMSchedulerCell.h"
#include "app/recording/planned/SchedulerWindow.h"
#include "app/shell/Documents.h"
#include "app/shell/Plugs.h"
#include "framework/dialogs/QMConcreteTaskController.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/playback/QMOutputDevice.h"
#include "platform/desktop/Settings.h"
#include "platform/system/UserDefaults.h"
#include "tests/app/recording/Alerts.h"
#include "tests/framework/inputs/Noise.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/FakeDevices.h"
#include "tests/support/Judge.h"

#include <QApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QListWidget>
#include <QTemporaryDir>
#include <QTimer>
#include <QToolButton>
#include <ctime>
#include <gmock/gmock.h>

using namespace testing;
using Scheduler = QMRecordingScheduler;

namespace {

class TimeZone {
public:
    explicit TimeZone(const char *name) { set(name); }
    ~TimeZone() { set(_before); }

private:
    static void set(const QByteArray &name) {
        qputenv("TZ", name);
        tzset();
    }
    const QByteArray _before = qgetenv("TZ");
};

QDateTime local(const char *text) { return QDateTime::fromString(text, "yyyy-MM-dd HH:mm"); }

/// Has a microphone whose sound passes in real time.
class Planned : public Test {
protected:
    Planned() {
        if (QMSoundFormatManager::sharedInstance().allFormats().empty())
            loadPlugs();
        devices.setSound("microphone", noise);
        _time.start();
        QObject::connect(&_turns, &QTimer::timeout, [this] { devices.run(double(_time.restart()) / 1000); });
        _turns.start(10);
        scheduler.setSchedule({});
        if (!isStarted)
            start();
        isStarted = true;
        QCoreApplication::processEvents();
    }
    ~Planned() override {
        scheduler.setSchedule({});
        QCoreApplication::processEvents();
        for (const auto &open : std::vector(Documents::shared().all()))
            open->close();
    }

    void start() {
        scheduler.start([](const QVariantList &dates) {
            wakeUps = dates;
            return platform::Result<>();
        });
    }
    QVariantMap schedule(double secondsFromNow) const {
        return {{"fileName", "Take"},
                {"date", QDateTime::currentDateTime().addMSecs(int64_t(1000 * secondsFromNow))},
                {"duration", 1},
                {"device", "defaultInput"},
                {"rate", 48000.0},
                {"depth", 1},
                {"configuration", 3},
                {"formatName", "WAVE"},
                {"path", folder.path()}};
    }
    bool isRecording(const QVariantMap &schedule) const {
        return scheduler.scheduleIsRecording(schedule) != nullptr;
    }
    static QStringList opened() {
        QStringList names;
        for (const auto &document : Documents::shared().all())
            names.append(document->displayName() + (document->isEdited() ? "*" : ""));
        names.sort();
        return names;
    }

    const QTemporaryDir folder;
    FakeDevices devices;
    Scheduler &scheduler = Scheduler::sharedInstance();
    static inline QVariantList wakeUps;

private:
    static inline bool isStarted = false;
    QElapsedTimer _time;
    QTimer _turns;
};

} // namespace

TEST(NextDate, FollowsTheCalendar) {
    const struct {
        const char *zone, *first;
        int repeat;
        const char *moment, *next;
    } cases[] = {
        {"Europe/Berlin", "2027-03-01 09:00", Scheduler::Once, "2027-03-02 00:00", "2027-03-01 09:00"},
        {"Europe/Berlin", "2027-03-01 09:00", 7, "2027-03-02 00:00", "2027-03-01 09:00"},
        {"Europe/Berlin", "2027-03-01 09:00", Scheduler::Daily, "2027-03-08 08:59", "2027-03-08 09:00"},
        {"Europe/Berlin", "2027-03-01 09:00", Scheduler::Daily, "2027-03-08 09:00", "2027-03-08 09:00"},
        {"Europe/Berlin", "2027-03-01 09:00", Scheduler::Daily, "2027-03-08 09:01", "2027-03-09 09:00"},
        {"Europe/Berlin", "2027-03-15 20:00", Scheduler::Weekly, "2027-03-22 10:00", "2027-03-22 20:00"},
        // Both changes of summer time, and the night in which half past two doesn't exist.
        {"Europe/Berlin", "2027-03-21 07:00", Scheduler::Weekly, "2027-03-21 07:01", "2027-03-28 07:00"},
        {"Europe/Berlin", "2027-10-30 07:00", Scheduler::Daily, "2027-10-30 07:01", "2027-10-31 07:00"},
        {"Europe/Berlin", "2027-03-27 02:30", Scheduler::Daily, "2027-03-28 01:00", "2027-03-28 03:30"},
        {"Europe/Berlin", "2027-03-27 02:30", Scheduler::Daily, "2027-03-29 01:00", "2027-03-29 02:30"},
        {"Europe/Berlin", "2027-01-31 07:00", Scheduler::Monthly, "2027-02-01 07:00", "2027-02-28 07:00"},
        {"Europe/Berlin", "2027-01-31 07:00", Scheduler::Monthly, "2027-03-01 07:00", "2027-03-31 07:00"},
        {"Europe/Berlin", "2027-01-31 07:00", Scheduler::Monthly, "2028-02-01 07:00", "2028-02-29 07:00"},
        {"Pacific/Auckland", "2027-01-31 07:00", Scheduler::Weekly, "2031-05-05 07:00", "2031-05-11 07:00"}};
    for (const auto &[zone, first, repeat, moment, next] : cases) {
        const TimeZone here(zone);
        EXPECT_EQ(Scheduler::nextDateForSchedule({{"date", local(first)}, {"repeat", repeat}}, local(moment)),
                  local(next))
            << first << ", " << repeat << ", at " << moment;
    }
    EXPECT_FALSE(Scheduler::nextDateForSchedule({{"repeat", 1}}).isValid());
}

TEST(NextDate, KeepsTheTimeOfDayWhereTheMachineIs) {
    QVariantMap schedule = {{"repeat", Scheduler::Daily}};
    {
        const TimeZone home("Europe/Berlin");
        schedule["date"] = local("2027-01-01 07:00").toUTC();
    }
    const TimeZone away("America/New_York");
    EXPECT_EQ(Scheduler::nextDateForSchedule(schedule, local("2027-01-05 12:00")), local("2027-01-06 01:00"));
}

/// Planned and running recordings must end with the application, because they can't outlive it.
TEST(PlannedSoon, DoesNotKeepTheProgramFromEndingWell) {
    const QString asEditor = "as-editor";
    if (!QCoreApplication::arguments().contains(asEditor)) {
        outputOf(QCoreApplication::applicationFilePath(),
                 {"--gtest_filter=PlannedSoon.DoesNotKeepTheProgramFromEndingWell", asEditor});
        return;
    }
    Scheduler &scheduler = Scheduler::sharedInstance();
    scheduler.setSchedule({{{"date", QDateTime::currentDateTime().addSecs(100)}, {"duration", 1}}});
    scheduler.start([](const QVariantList &) { return platform::Result<>(); });
}

TEST_F(Planned, TwoAtOneMomentWithOneNameAreTwoWholeFiles) {
    const QVariantMap both = schedule(4);
    scheduler.setSchedule({both, both});
    ASSERT_TRUE(comesTrue([&] { return wakeUps.size() == 2; }));
    ASSERT_TRUE(comesTrue([&] { return isRecording(both); }));
    EXPECT_THAT(wakeUps, IsEmpty());
    ASSERT_TRUE(comesTrue([] { return opened().size() == 2; }));
    EXPECT_EQ(opened(), QStringList({"Take - 1.wav", "Take.wav"}));
    for (const char *name : {"Take.wav", "Take - 1.wav"})
        EXPECT_THAT(outputOf("soxi", {"-D", folder.filePath(name)}).toDouble(), AllOf(Ge(0.9), Le(2)));
}

TEST_F(Planned, OneThatBeginsInAFewSecondsIsOneFile) {
    // The start was out of reach at the last update of the list, and is within reach at the next one.
    EXPECT_FALSE(comesTrue([] { return false; }, 0.5));
    const QVariantMap soon = schedule(9.8);
    scheduler.setSchedule({soon});
    EXPECT_TRUE(comesTrue([] { return opened() == QStringList("Take.wav"); }, 20));
    EXPECT_FALSE(comesTrue([] { return opened().size() != 1; }, 0.5));
}

TEST_F(Planned, WhatACrashHasInterruptedGoesOnForTheRestOfItsTime) {
    QVariantMap interrupted = schedule(-600);
    interrupted["duration"] = 601;
    scheduler.setSchedule({interrupted});
    QCoreApplication::processEvents();
    const QVariantMap running = {{"schedule", interrupted}, {"start", interrupted["date"]}};
    platform::UserDefaults::standard().setValue("QMRunningSchedules", QVariantList{running});
    start();
    EXPECT_EQ(answer("OK"), "The recording 'Take' was interrupted, and goes on now");
    ASSERT_TRUE(comesTrue([] { return opened() == QStringList("Take.wav"); }));
    // A busy machine records a little longer, but not for all of the ten minutes.
    EXPECT_THAT(outputOf("soxi", {"-D", folder.filePath("Take.wav")}).toDouble(), AllOf(Ge(0.5), Le(60)));
    EXPECT_FALSE(platform::UserDefaults::standard().value("QMRunningSchedules").isValid());
}

TEST_F(Planned, AnInputThatComesLateIsSilentUntilThen) {
    const platform::AudioDevice microphone = *deviceWithId("microphone");
    devices.unplug("microphone");
    QVariantMap late = schedule(0.2);
    late["duration"] = 4;
    scheduler.setSchedule({late});
    ASSERT_TRUE(comesTrue([&] { return isRecording(late); }));
    const QDateTime begun = QDateTime::currentDateTime(), end = begun.addSecs(2);
    comesTrue([&] { return QDateTime::currentDateTime() > end; });
    devices.plugIn(microphone);
    devices.setSound("microphone", noise);
    devices.makeDefault("microphone");
    ASSERT_TRUE(comesTrue([] { return opened() == QStringList("Take.wav"); }));
    const double planned = double(begun.msecsTo(late["date"].toDateTime().addSecs(4))) / 1000;
    EXPECT_THAT(outputOf("soxi", {"-D", folder.filePath("Take.wav")}).toDouble(),
                AllOf(Ge(planned - 0.3), Le(6)));
}

TEST(SchedulerCell, WritesDatesAsTheLanguageDoes) {
    const QLocale before;
    const struct {
        const char *language, *text;
    } cases[] = {{"en_US", "Mar 9, 2027"}, {"de_DE", "9. März 2027"}, {"ja_JP", "2027年3月9日"}};
    for (const auto &[language, text] : cases) {
        QLocale::setDefault(QLocale(language));
        EXPECT_THAT(QMSchedulerCell::comment({{"date", local("2027-03-09 07:00")}}).toStdString(),
                    HasSubstr(text));
    }
    QLocale::setDefault(before);
}

TEST(SchedulerCell, NamesARecordingAsTheUserDoes) {
    const QString name = "Live 24/7: Dr. Smith";
    EXPECT_EQ(QMSchedulerCell::title({{"fileName", name}}), name);
}

TEST_F(Planned, WhatCantBeSavedIsOpen) {
    QVariantMap lost = schedule(0.5);
    lost["path"] = folder.filePath("gone");
    scheduler.setSchedule({lost});
    EXPECT_EQ(answer("OK"), "The recording 'Take' could not be saved");
    EXPECT_TRUE(comesTrue([] { return opened() == QStringList("Take*"); }));
}

TEST_F(Planned, WhatIsCancelledInItsTaskIsOpenAndNotWritten) {
    QVariantMap cancelled = schedule(0.5);
    cancelled["duration"] = 1000;
    scheduler.setSchedule({cancelled});
    QToolButton *cancel = nullptr;
    EXPECT_TRUE(comesTrue([&] {
        const QWidget *tasks = QMConcreteTaskController::sharedWindow();
        return (cancel = tasks ? tasks->findChild<QToolButton *>("cancel") : nullptr);
    }));
    cancel->click();
    EXPECT_TRUE(comesTrue([] { return opened() == QStringList("Take*"); }));
    EXPECT_THAT(QDir(folder.path()).entryList(QDir::Files), IsEmpty());
}

TEST_F(Planned, QuittingAsksAndKeepsWhatWasRecorded) {
    QVariantMap kept = schedule(0.5), unsaved = kept;
    kept["duration"] = unsaved["duration"] = 1000;
    unsaved["path"] = QString();
    scheduler.setSchedule({kept, unsaved});
    ASSERT_TRUE(comesTrue([&] { return isRecording(kept) && isRecording(unsaved); }));

    std::optional<bool> mayQuit;
    const auto answered = [&](bool may) { mayQuit = may; };
    scheduler.askToQuit(answered);
    EXPECT_EQ(answer("No"), "A recording is running");
    EXPECT_TRUE(comesTrue([&] { return mayQuit.has_value(); }));
    EXPECT_FALSE(*mayQuit);
    EXPECT_TRUE(isRecording(kept));

    mayQuit.reset();
    scheduler.askToQuit(answered);
    answer("Yes");
    EXPECT_TRUE(comesTrue([&] { return mayQuit.has_value(); }));
    EXPECT_TRUE(*mayQuit);
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList("Take.wav"));
    // The documents themselves ask whether to save.
    EXPECT_EQ(opened(), QStringList("Take*"));
}

TEST_F(Planned, QuittingShortlyBeforeAStartAsks) {
    const auto asks = [&](double seconds) {
        scheduler.setSchedule({schedule(seconds)});
        QCoreApplication::processEvents();
        std::optional<bool> mayQuit;
        scheduler.askToQuit([&](bool may) { mayQuit = may; });
        if (mayQuit)
            return false;
        EXPECT_EQ(answer("No"), "A recording is about to start");
        EXPECT_TRUE(comesTrue([&] { return mayQuit.has_value(); }));
        return !*mayQuit;
    };
    EXPECT_TRUE(asks(100));
    EXPECT_FALSE(asks(150));
}

TEST_F(Planned, WhatIsRecordedIsDeletedOnlyWhenItMayEnd) {
    QVariantMap running = schedule(0.5), other = schedule(1000);
    running["duration"] = 1000;
    scheduler.setSchedule({other, running});
    ASSERT_TRUE(comesTrue([&] { return isRecording(running); }));
    SchedulerWindow window;
    window.findChild<QListWidget *>()->selectAll();
    platform::perform({.command = "deleteSchedule:"}, &window);
    EXPECT_EQ(answer("Keep Recording"), "This recording is running");
    QCoreApplication::processEvents();
    EXPECT_EQ(scheduler.schedule().size(), 2);
    EXPECT_TRUE(isRecording(running));

    platform::perform({.command = "deleteSchedule:"}, &window);
    answer("Stop Recording");
    EXPECT_TRUE(comesTrue([&] { return scheduler.schedule().empty(); }));
    EXPECT_TRUE(comesTrue([] { return opened() == QStringList("Take.wav"); }));
}

TEST_F(Planned, WhatIsTakenOutOfTheListDoesNotBegin) {
    const QVariantMap gone = schedule(1);
    scheduler.setSchedule({gone});
    ASSERT_TRUE(comesTrue([&] { return devices.users("microphone") == 1; })); // the input is open already
    scheduler.setSchedule({});
    EXPECT_TRUE(comesTrue([&] { return devices.users("microphone") == 0; }));
}

TEST_F(Planned, TheSheetKeepsAnInputThatIsGoneAndWantsAName) {
    QVariantMap schedule = this->schedule(1000);
    schedule["device"] = "unplugged";
    schedule["deviceSettings"] = QVariantMap{{"channels", QVariantList{1, 2}}};
    QMEditScheduleController sheet(schedule);
    sheet.shownSettings()->setValue("fileName", " ");
    sheet.ok();
    EXPECT_EQ(answer("OK"), "The recording has no name");
    EXPECT_FALSE(sheet.wasOK());
    sheet.shownSettings()->setValue("fileName", "Take");
    sheet.ok();
    EXPECT_TRUE(sheet.wasOK());
    EXPECT_EQ(sheet.schedule()["device"], "unplugged");
    EXPECT_EQ(sheet.schedule()["deviceSettings"], schedule["deviceSettings"]);
}
