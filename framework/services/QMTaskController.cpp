/*
 * Tracks one task for a worker thread and mirrors it in a view on the main thread. The worker
 * calls startTaskWithName(), then progressTask() repeatedly, then stopTask(). Changes go into the
 * shared state under its mutex; once the task is shown, updateView() queues showStatus() on the
 * main thread, which copies the status and hands it to the view, creating the view if there is
 * none. cancel() and togglePause() just alter the state: the worker notices in progressTask(),
 * which blocks during a pause and returns whether the task was cancelled. Queued functions hold
 * the task by shared_from_this(), so a shared_ptr must own it.
 */
#include "framework/services/QMTaskController.h"

#include "framework/services/QMTaskView.h"
#include "platform/events/Threads.h"
#include "platform/system/Machine.h"
#include "platform/system/Session.h"

#include <QGuiApplication>
#include <QPointer>
#include <QWidget>
#include <condition_variable>
#include <mutex>
#include <optional>

/// In seconds: earlier, a fast first step would lead to a wrong estimate.
static constexpr double SoonestEstimate = 0.8;

/// Times are in microseconds since the start of the machine.
struct QMTaskController::State {
    explicit State(QWidget *parent) : parent(parent) {}

    /// The part of the state that is reset when the task is started.
    struct Run {
        bool running = false;
        bool shown = false;
        int indeterminate = 0; ///< nesting depth
        int64_t start = 0;     ///< each pause moves it forward
        int64_t pauseStart = 0;
        int64_t lastReport = 0;
    };

    const QPointer<QWidget> parent;
    std::unique_ptr<QMTaskView> view; ///< main thread only
    QPointer<QWidget> place;          ///< main thread only

    std::mutex mutex; ///< guards the following members
    std::condition_variable resumed;
    QMTaskStatus status;
    QString notificationType = tr("Sound Effect");
    Run run;
    // Filled by startTaskWithName() and emptied by stopTask().
    std::optional<platform::KeepAwake> awake;
};

/// Main thread only.
static QMTaskController::ViewMaker viewMaker;

void QMTaskController::setViewMaker(ViewMaker maker) { viewMaker = std::move(maker); }

std::shared_ptr<QMTaskController> QMTaskController::taskWithName(const QString &name) {
    auto task = std::make_shared<QMTaskController>();
    task->startTaskWithName(name);
    return task;
}

QMTaskController::QMTaskController(QWidget *parent) : _state(std::make_unique<State>(parent)) {}

QMTaskController::~QMTaskController() {
    // The last owner may be a worker, but a view must be destroyed on the main thread, so it is
    // handed over there. The shared_ptr makes the lambda copyable, which a captured unique_ptr
    // would not be.
    if (_state->view)
        platform::inMainAsync([view = std::shared_ptr(std::move(_state->view))] {});
}

QWidget *QMTaskController::parent() const { return _state->parent; }

void QMTaskController::showIn(QWidget *window) {
    _state->place = window;
    _state->view.reset(); // the next report creates a view there
}

QWidget *QMTaskController::place() const { return _state->place; }

void QMTaskController::startTaskWithName(const QString &name) {
    const std::lock_guard lock(_state->mutex);
    QMTaskStatus &status = _state->status;
    // Keeps the activity, the permissions and the file, which may be set before the start, and
    // resets the rest, such as progress, pause and cancellation.
    status = {.name = name,
              .taskName = status.taskName,
              .canCancel = status.canCancel,
              .canPause = status.canPause,
              .file = status.file};
    // Also resets shown and the nesting depth, so showAtOnce() and startIndeterminate() have an
    // effect only after the start.
    _state->run = {.running = true, .start = platform::microsecondsSinceBoot()};
    _state->awake.emplace(tr("User task"));
}

void QMTaskController::showAtOnce() {
    change([](QMTaskStatus &, State::Run &run) { run.shown = true; });
}

void QMTaskController::stopTask() {
    std::unique_lock lock(_state->mutex);
    _state->run.running = false;
    _state->awake.reset();
    // Work of up to 0.2 seconds, not counting finished pauses, ends without a notification, and so
    // does a cancelled task.
    const bool tell =
        !_state->status.cancelled && platform::microsecondsSinceBoot() - _state->run.start > 200000;
    const QString title = _state->notificationType;
    const QString text = tr("The task '%1' has completed.").arg(_state->status.name);
    lock.unlock();
    platform::inMainAsync([self = shared_from_this(), tell, title, text] {
        // Moved out on the main thread, so the view disappears when this function returns. A task
        // that never had a view sends no notification.
        const std::unique_ptr<QMTaskView> view = std::move(self->_state->view);
        if (view && tell && QGuiApplication::applicationState() != Qt::ApplicationActive)
            platform::notifyUser(title, text);
    });
}

bool QMTaskController::isRunning() const {
    const std::lock_guard lock(_state->mutex);
    return _state->run.running;
}

bool QMTaskController::progressTask(double fraction) {
    std::unique_lock lock(_state->mutex);
    State::Run &run = _state->run;
    QMTaskStatus &status = _state->status;
    // A pause holds the worker here, without the lock. Cancelling also ends the wait, so a paused
    // task can be stopped.
    _state->resumed.wait(lock, [&] { return !status.paused || status.cancelled; });

    const bool cancelled = status.cancelled;
    const int64_t now = platform::microsecondsSinceBoot();
    // Handles at most one report per 0.1 seconds, so workers may call this very often. A skipped
    // report still returns the cancellation.
    if (now - run.lastReport < 100000)
        return cancelled;
    run.lastReport = now;

    const double seconds = (now - run.start) / 1e6;
    // Once shown, a task stays shown, even if later reports would make it look short.
    run.shown = run.shown || takesLong(seconds, fraction);
    // Progress never goes back, and steps of up to 0.2 percent are ignored. This also keeps the
    // fraction above 0 for the division in timeLeft().
    if (fraction > status.progress + 0.002) {
        status.progress = fraction;
        status.timeLeft = seconds < SoonestEstimate ? "--" : timeLeft(seconds, fraction);
    }
    // updateView() locks the same mutex, which isn't recursive.
    lock.unlock();
    updateView();
    return cancelled;
}

bool QMTaskController::takesLong(double seconds, double fraction) {
    // Nearly done, so a view would only flash up.
    if (fraction >= 0.95)
        return false;
    // The total time is estimated as seconds / fraction, and work of more than one second is
    // shown: half done after 0.6 seconds means 1.2 seconds in all, so true. Up to a fraction of
    // 0.1 and within the first second, the estimate is too rough, and 0.7 seconds of work are
    // enough.
    const bool canTell = fraction > 0.1 || seconds > 1;
    return canTell ? seconds > fraction : seconds > 0.7;
}

QString QMTaskController::timeLeft(double seconds, double fraction) {
    // Assumes a constant speed. A quarter done after 10 seconds gives 10 * 0.75 / 0.25 + 1 = 31
    // seconds; after 60 seconds it gives 181, shown as 3 minutes. The fraction must not be 0.
    const double left = seconds * (1 - fraction) / fraction + 1;
    if (left > 60)
        return left < 120.01 ? tr("one minute") : tr("%n minutes", nullptr, int(left / 60));
    return left < 2.01 ? tr("one second") : tr("%n seconds", nullptr, int(left));
}

/// Changes the state, and updates the view.
template <class Change> void QMTaskController::change(const Change &change) {
    {
        const std::lock_guard lock(_state->mutex);
        change(_state->status, _state->run);
    }
    updateView();
}

void QMTaskController::updateView() {
    {
        const std::lock_guard lock(_state->mutex);
        if (!_state->run.shown)
            return;
    }
    // The lambda keeps the task alive until the main thread has run it.
    platform::inMainAsync([self = shared_from_this()] { self->showStatus(); });
}

/// Called on the main thread, when the task may already have ended.
void QMTaskController::showStatus() {
    std::unique_lock lock(_state->mutex);
    // Without this check, a late call would create a new view for a task that has ended.
    if (!_state->run.shown || !_state->run.running)
        return;
    const QMTaskStatus status = _state->status;
    // Unlocked first, because a view that calls a function such as cancelled() would otherwise
    // wait for this lock forever.
    lock.unlock();
    if (!_state->view)
        _state->view = makeView();
    if (_state->view)
        _state->view->show(status);
}

std::unique_ptr<QMTaskView> QMTaskController::makeView() {
    return viewMaker ? viewMaker(shared_from_this()) : nullptr;
}

QMTaskStatus QMTaskController::status() const {
    const std::lock_guard lock(_state->mutex);
    return _state->status;
}

bool QMTaskController::cancelled() const { return status().cancelled; }

void QMTaskController::cancel() {
    change([](QMTaskStatus &status, State::Run &) { status.cancelled = true; });
    // Wakes a worker that is paused in progressTask(), which then returns true.
    _state->resumed.notify_all();
}

void QMTaskController::togglePause() {
    change([](QMTaskStatus &status, State::Run &run) {
        const int64_t now = platform::microsecondsSinceBoot();
        // Moves the start by the length of the pause, so that it doesn't count as work. With a
        // start at 10 seconds and a pause from 14 to 20, the start becomes 16, and at 21 the task
        // has worked for 5 seconds.
        if (status.paused)
            run.start += now - run.pauseStart;
        run.pauseStart = now;
        status.paused = !status.paused;
    });
    _state->resumed.notify_all();
}

bool QMTaskController::paused() const { return status().paused; }

void QMTaskController::startIndeterminate() {
    change([](QMTaskStatus &status, State::Run &run) {
        // Calls may be nested: the display returns to normal when stopIndeterminate() has been
        // called as often as this.
        ++run.indeterminate;
        run.shown = true;
        status.indeterminate = true;
        status.timeLeft = "--";
    });
}

void QMTaskController::stopIndeterminate() {
    change([](QMTaskStatus &status, State::Run &run) { status.indeterminate = --run.indeterminate > 0; });
}

bool QMTaskController::canCancel() const { return status().canCancel; }

void QMTaskController::setCanCancel(bool can) {
    change([can](QMTaskStatus &status, State::Run &) { status.canCancel = can; });
}

void QMTaskController::setCanPause(bool can) {
    change([can](QMTaskStatus &status, State::Run &) { status.canPause = can; });
}

QString QMTaskController::taskName() const { return status().taskName; }

void QMTaskController::setTaskName(const QString &name) {
    change([&name](QMTaskStatus &status, State::Run &) { status.taskName = name; });
}

void QMTaskController::setNotificationType(const QString &type) {
    // Doesn't use change(), because the view doesn't show this title; stopTask() reads it.
    const std::lock_guard lock(_state->mutex);
    _state->notificationType = type;
}

void QMTaskController::setFile(const QString &path) {
    change([&path](QMTaskStatus &status, State::Run &) { status.file = path; });
}
