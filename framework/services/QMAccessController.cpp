#include "framework/services/QMAccessController.h"

#include "framework/services/QMTaskController.h"
#include "platform/events/Threads.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

using namespace std::chrono_literals;
using Task = std::shared_ptr<QMTaskController>;

constexpr double Unlimited = 1e9; // in seconds

struct QMAccessController::State {
    bool isMine() const { return depth > 0 && holder == std::this_thread::get_id(); }
    bool isFree() const { return depth == 0 || isMine(); }
    void take(const Task &task);
    bool waitInLine(const Task &task);
    void tellOfChange();

    std::mutex mutex; ///< guards the following members
    std::condition_variable changed;
    platform::Completion nextChange; ///< the same for the main thread
    std::thread::id holder;
    int depth = 0;           ///< how often the holder has taken the access
    std::vector<Task> tasks; ///< those of the holder
    std::vector<Task> queue;
};

QMAccessController::QMAccessController() : _state(std::make_unique<State>()) {}

QMAccessController::~QMAccessController() { cancelAllTasks(); }

void QMAccessController::joinLine(const Task &task) {
    const std::lock_guard lock(_state->mutex);
    _state->queue.push_back(task);
}

bool QMAccessController::accessWithTask(const Task &task) {
    if (!task)
        return access(Unlimited);
    {
        const std::lock_guard lock(_state->mutex);
        if (_state->isMine() || (_state->isFree() && _state->queue.empty())) {
            _state->take(task);
            return true;
        }
        if (platform::onMainThread())
            return false;
        if (std::ranges::find(_state->queue, task) == _state->queue.end())
            _state->queue.push_back(task);
    }
    const QString name = task->taskName();
    task->setTaskName(tr("Wait for previous tasks to finish..."));
    task->startIndeterminate();
    const bool obtained = _state->waitInLine(task);
    task->stopIndeterminate();
    task->setTaskName(name);
    return obtained;
}

bool QMAccessController::access(double seconds) {
    std::unique_lock lock(_state->mutex);
    const std::chrono::duration<double> limit(platform::onMainThread() ? 0 : seconds);
    if (!_state->changed.wait_for(lock, limit, [this] { return _state->isFree(); }))
        return false;
    _state->take(nullptr);
    return true;
}

void QMAccessController::State::take(const Task &task) {
    holder = std::this_thread::get_id();
    ++depth;
    if (task)
        tasks.push_back(task);
}

bool QMAccessController::State::waitInLine(const Task &task) {
    std::unique_lock lock(mutex);
    const auto isNext = [&] { return isFree() && queue.front() == task; };
    bool obtained = false;
    while (!obtained && !task->cancelled()) // there is no notification when a task is cancelled
        obtained = changed.wait_for(lock, 50ms, isNext);
    std::erase(queue, task);
    if (obtained)
        take(task);
    tellOfChange();
    return obtained;
}

void QMAccessController::State::tellOfChange() {
    changed.notify_all();
    std::exchange(nextChange, {}).finish();
}

void QMAccessController::releaseAccess() {
    const std::lock_guard lock(_state->mutex);
    Q_ASSERT(_state->isMine());
    if (--_state->depth > 0)
        return;
    _state->tasks.clear();
    _state->tellOfChange();
}

bool QMAccessController::beingAccessed() const {
    const std::lock_guard lock(_state->mutex);
    return !_state->isFree() || (_state->depth == 0 && !_state->queue.empty());
}

void QMAccessController::cancelAllTasks() {
    for (;;) {
        std::unique_lock lock(_state->mutex);
        if (_state->queue.empty() && _state->tasks.empty())
            return;
        for (const auto *tasks : {&_state->queue, &_state->tasks})
            for (const Task &task : *tasks)
                task->cancel();
        const platform::Completion change = _state->nextChange;
        lock.unlock();
        change.wait();
    }
}
