/*
 * Follows tasks from their start to their end and checks when a view appears, what it shows and
 * when it goes. Workers report progress from threads of their own, while views are made, updated
 * and destroyed on the main thread. A view leaves its last status in the variable shown, which the
 * tests read. Reports from other threads reach it only once the main thread handles its events,
 * hence the calls of processEvents() and comesTrue().
 */
#include "framework/services/QMTaskController.h"

#include "framework/services/QMTaskView.h"
#include "platform/events/Threads.h"
#include "tests/support/Desktop.h"
#include "tests/support/StoppedClock.h"

#include <QGuiApplication>
#include <gtest/gtest.h>
#include <optional>
#include <thread>

using namespace std::chrono_literals;

namespace {

/// The status that a view shows now, or nothing if there is no view.
std::optional<QMTaskStatus> shown;

// Mirrors its life in shown: each status is copied there, and the destructor empties it. As the
// variable is shared, a test can follow one view at a time.
class View : public QMTaskView {
public:
    ~View() override {
        EXPECT_TRUE(platform::onMainThread());
        shown.reset();
    }
    void show(const QMTaskStatus &status) override {
        EXPECT_TRUE(platform::onMainThread());
        shown = status;
    }
};

class QMTaskControllerTest : public testing::Test {
protected:
    QMTaskControllerTest() {
        bool waitsNoLonger = false; // waits for calls that earlier tests have left behind
        // Calls queued earlier run before this one, so once the flag is set, no view of a previous
        // test can still change shown.
        platform::inMainAfter(0, [&] { waitsNoLonger = true; });
        EXPECT_TRUE(comesTrue([&] { return waitsNoLonger; }));
        QMTaskController::setViewMaker([](const auto &) { return std::make_unique<View>(); });
    }
    ~QMTaskControllerTest() override { QMTaskController::setViewMaker({}); }

    // Lets a test add time to a task without waiting for it; pass(750ms) makes the task that much
    // older.
    const StoppedClock clock;
};

} // namespace

TEST(QMTaskController, IsWorthShowingWhenItTakesMoreThanASecond) {
    // The whole time is estimated as seconds / fraction, but not from a small fraction: 0.6 s at
    // 0.05 would make 12 s and still does not count as long. There the time spent decides, and 0.8
    // s is enough.
    const struct {
        double seconds, fraction;
        bool takesLong;
    } cases[] = {
        {0.3, 0.5, false}, // 0.6 s in all
        {0.6, 0.5, true},  // 1.2 s in all
        {0.6, 0.05, false}, {0.8, 0.05, true},  {0.8, 0, true},
        {1.1, 0, true},     {100, 0.96, false}, // nearly done
    };
    for (const auto &[seconds, fraction, takesLong] : cases)
        EXPECT_EQ(QMTaskController::takesLong(seconds, fraction), takesLong) << seconds << " " << fraction;
}

TEST(QMTaskController, TellsTheTimeLeftInWords) {
    // At a fraction of 0.5 the time spent equals the time left. Seconds are cut to whole ones and
    // one is added, so 58 gives 59; minutes are only cut, so 118 seconds are still one minute.
    const struct {
        double left;
        const char *text;
    } cases[] = {
        {0.9, "one second"}, {1.5, "2 seconds"},  {30.6, "31 seconds"}, {58, "59 seconds"},
        {61, "one minute"},  {118, "one minute"}, {150, "2 minutes"},   {7200, "120 minutes"},
    };
    for (const auto &[left, text] : cases)
        EXPECT_EQ(QMTaskController::timeLeft(left, 0.5), text) << left;
}

TEST_F(QMTaskControllerTest, AppearsOnceItTakesLongAndGoesWhenItEnds) {
    const auto task = QMTaskController::taskWithName("Reverse");
    task->setTaskName("Track 1");
    // Reports from a worker and waits for it, then lets the main thread handle what the worker has
    // queued for the view.
    const auto report = [&task](double fraction) {
        std::thread([&] { task->progressTask(fraction); }).join();
        QCoreApplication::processEvents();
    };
    report(0.05);
    EXPECT_FALSE(shown);
    clock.pass(750ms);
    report(0.06);
    ASSERT_TRUE(shown);
    EXPECT_EQ(shown->name, "Reverse");
    EXPECT_EQ(shown->taskName, "Track 1");
    EXPECT_EQ(shown->progress, 0.06);

    clock.pass(101ms);
    report(0.5);
    EXPECT_EQ(shown->progress, 0.5);
    EXPECT_NE(shown->timeLeft, "--");

    std::thread([&] { task->stopTask(); }).join();
    // The end was announced from another thread, so the view goes only when the main thread gets
    // to it.
    ASSERT_TRUE(comesTrue([] { return !shown; }));
    clock.pass(101ms);
    report(0.1);
    EXPECT_FALSE(shown) << "a late report";
}

TEST_F(QMTaskControllerTest, IsShownAtOnceWhileNobodyKnowsHowLongItTakes) {
    const auto task = QMTaskController::taskWithName("Wait");
    task->startIndeterminate();
    // Starts are counted: after two of them, one stop leaves the task indeterminate and the second
    // ends that state. The view stays until stopTask().
    task->startIndeterminate();
    task->stopIndeterminate();
    ASSERT_TRUE(shown);
    EXPECT_TRUE(shown->indeterminate);
    task->stopIndeterminate();
    EXPECT_FALSE(shown->indeterminate);
    task->stopTask();
    EXPECT_FALSE(shown);
}

TEST_F(QMTaskControllerTest, MayHaveAViewOfItsOwnAndAppearAtOnce) {
    struct Other : View {
        void show(const QMTaskStatus &status) override {
            // Fills shown first, since the suffix is added to the name stored there.
            View::show(status);
            shown->name += " with a level";
        }
    };
    struct Recording : QMTaskController {
        std::unique_ptr<QMTaskView> makeView() override { return std::make_unique<Other>(); }
    };
    const auto task = std::make_shared<Recording>();
    task->startTaskWithName("Record");
    // A start alone brings up no view, as no time has passed yet.
    EXPECT_FALSE(shown);
    task->showAtOnce();
    ASSERT_TRUE(shown);
    EXPECT_EQ(shown->name, "Record with a level");
    EXPECT_FALSE(shown->indeterminate);
    task->stopTask();
    EXPECT_FALSE(shown);
}

TEST_F(QMTaskControllerTest, APauseHoldsTheWorkerUpAndIsNoTimeOfWork) {
    const auto task = QMTaskController::taskWithName("Convert");
    // Pauses before the worker starts, so its first report is held inside progressTask() until the
    // second toggle.
    task->togglePause();
    std::atomic<bool> reported = false;
    std::thread worker([&] {
        task->progressTask(0.05);
        reported = true;
    });
    std::this_thread::sleep_for(10ms); // the worker would have reported by then
    // If the pause counted as work, 1.1 s at a fraction of 0.05 would be long enough to bring up
    // the view.
    clock.pass(1100ms);
    EXPECT_FALSE(reported);
    task->togglePause();
    worker.join();
    QCoreApplication::processEvents();
    EXPECT_FALSE(shown);
}

TEST_F(QMTaskControllerTest, CancellingEndsAPauseAndHoldsUntilTheNextStart) {
    const auto task = QMTaskController::taskWithName("Convert");
    task->startIndeterminate();
    task->togglePause();
    task->cancel();
    EXPECT_TRUE(shown->cancelled);
    // Runs on the main thread, which would hang here if the pause outlasted the cancelling. The
    // result true tells a worker to give up.
    EXPECT_TRUE(task->progressTask(0.1));
    task->stopTask();
    EXPECT_TRUE(task->cancelled());
    task->startTaskWithName("Convert again");
    EXPECT_FALSE(task->progressTask(0.1));
}

TEST_F(QMTaskControllerTest, AnAbandonedTaskTakesItsViewAlong) {
    auto task = QMTaskController::taskWithName("Convert");
    task->startIndeterminate();
    ASSERT_TRUE(shown);
    // Drops the last reference on another thread. The view must still be destroyed on the main
    // thread, which its destructor checks.
    std::thread([&] { task.reset(); }).join();
    EXPECT_TRUE(comesTrue([] { return !shown; }));
}

TEST_F(QMTaskControllerTest, KeepsTheDesktopAwakeAndTellsItOfTheEndInTheBackground) {
    // The notification at the end is expected only while the application is in the background.
    if (QGuiApplication::applicationState() == Qt::ApplicationActive)
        GTEST_SKIP() << "A window of a test before has left the application in front.";
    const Desktop desktop;
    // Runs a task of the given length from start to end on the main thread.
    const auto run = [this](const QString &name, std::chrono::milliseconds time, bool cancelled) {
        const auto task = QMTaskController::taskWithName(name);
        task->setNotificationType("File Operation");
        task->startIndeterminate();
        clock.pass(time);
        if (cancelled)
            task->cancel();
        task->stopTask();
    };
    run("short", 0ms, false);
    run("cancelled", 250ms, true);
    run("Save", 250ms, false);
    // Three tasks make three pairs of Inhibit and Uninhibit. Only the last adds a Notify, because
    // the first is too short and the second is cancelled.
    ASSERT_TRUE(desktop.heard(7));
    EXPECT_EQ(desktop.calls, QStringList({"Inhibit", "Uninhibit", "Inhibit", "Uninhibit", "Inhibit",
                                          "Uninhibit", "Notify"}));
    // Arguments 3 and 4 of Notify are the summary and the body.
    EXPECT_EQ(desktop.arguments.last()[3], "File Operation");
    EXPECT_EQ(desktop.arguments.last()[4], "The task 'Save' has completed.");
}
