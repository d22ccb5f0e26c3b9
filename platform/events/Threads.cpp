#include "platform/events/Threads.h"

#include "platform/base/Log.h"
#include "platform/events/CrashStack.h"
#include "platform/events/OneOfMany.h"

#include <QCoreApplication>
#include <QSocketNotifier>
#include <QTimer>
#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>
#include <sys/eventfd.h>
#include <thread>
#include <unistd.h>
#include <utility>
#include <vector>

namespace platform {

using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

static void run(const Job &job) {
    try {
        job();
    } catch (...) {
        reportException();
    }
}

namespace {

/// The queue of calls that wait for the main thread. The event loop is woken by a file descriptor that counts
/// them: once for each call, so that calls behind one that opens a dialog are served by the dialog's loop.
class MainQueue {
public:
    void add(Job call) {
        const std::lock_guard lock(_mutex);
        _calls.push_back(std::move(call));
        eventfd_write(_counter, 1);
        _changed.notify_one();
    }

    /// Makes serveUntil check its condition again.
    void wake() {
        const std::lock_guard lock(_mutex);
        _changed.notify_one();
    }

    /// Returns false if there was no call.
    bool serveNext() {
        std::unique_lock lock(_mutex);
        if (_calls.empty())
            return false;
        const Job call = std::move(_calls.front());
        _calls.pop_front();
        eventfd_t one;
        eventfd_read(_counter, &one);
        lock.unlock();
        run(call);
        return true;
    }

    /// Serves calls until the condition is true. Returns false if the deadline has passed.
    template <class Condition> bool serveUntil(const Condition &reached, Clock::time_point deadline) {
        while (!reached() && Clock::now() < deadline) {
            if (serveNext())
                continue;
            std::unique_lock lock(_mutex);
            _changed.wait_until(lock, deadline, [&] { return reached() || !_calls.empty(); });
        }
        return reached();
    }

    /// Makes the event loop of the application serve the calls.
    void attach() {
        auto *notifier = new QSocketNotifier(_counter, QSocketNotifier::Read, QCoreApplication::instance());
        QObject::connect(notifier, &QSocketNotifier::activated, notifier, [this] { serveNext(); });
    }

private:
    const int _counter = eventfd(0, EFD_SEMAPHORE | EFD_CLOEXEC | EFD_NONBLOCK);
    std::mutex _mutex; ///< guards the calls
    std::condition_variable _changed;
    std::deque<Job> _calls;
};

/// The threads for background jobs: as many as there are running jobs. An idle thread ends after some
/// seconds.
class Pool {
public:
    void add(Job job);
    bool isBusy() const { return _unfinished > 0; }
    /// Returns true if there is a job for each core already.
    bool isFull() const { return _unfinished >= int(std::thread::hardware_concurrency()); }
    /// Ends the threads that are idle, and returns when none of them is left.
    void dismiss();

    /// True while the program ends.
    std::atomic<bool> finishing = false;

private:
    void work();
    void end(std::unique_lock<std::mutex> &lock);

    std::atomic<int> _unfinished = 0;
    std::mutex _mutex; ///< guards the following members
    std::condition_variable _added;
    std::condition_variable _fewer; ///< threads
    std::deque<Job> _jobs;
    size_t _idle = 0;
    bool _dismissing = false;
    std::vector<std::thread> _threads;
    std::thread _ended; ///< the thread that ended last, after it has joined the one before it
};

} // namespace

// These objects are never destroyed, because threads may outlive main().
static MainQueue &mainQueue() {
    static auto *queue = new MainQueue;
    return *queue;
}

static Pool &pool() {
    static auto *pool = new Pool;
    return *pool;
}

static void attachMainQueue() { mainQueue().attach(); }
Q_COREAPP_STARTUP_FUNCTION(attachMainQueue)

void Pool::add(Job job) {
    const std::lock_guard lock(_mutex);
    ++_unfinished;
    _jobs.push_back(std::move(job));
    if (_jobs.size() <= _idle) {
        _added.notify_one();
        return;
    }
    try {
        _threads.emplace_back([this] { work(); });
    } catch (const std::system_error &error) {
        qCWarning(logger) << "No further thread, so a job waits for one that gets free:" << error.what();
    }
}

void Pool::work() {
    const CrashStack stack;
    std::unique_lock lock(_mutex);
    for (;;) {
        ++_idle;
        _added.wait_for(lock, 10s, [this] { return !_jobs.empty() || _dismissing; });
        --_idle;
        if (_jobs.empty())
            return end(lock);
        {
            const Job job = std::move(_jobs.front());
            _jobs.pop_front();
            lock.unlock();
            run(job);
        }
        if (--_unfinished == 0)
            mainQueue().wake();
        lock.lock();
    }
}

void Pool::end(std::unique_lock<std::mutex> &lock) {
    const auto self = std::ranges::find(_threads, std::this_thread::get_id(), &std::thread::get_id);
    std::thread before = std::exchange(_ended, std::move(*self));
    _threads.erase(self);
    _fewer.notify_all();
    lock.unlock();
    if (before.joinable())
        before.join();
}

/// Libraries free what they store for a thread when it ends. If the program ended meanwhile, they would do so
/// twice.
void Pool::dismiss() {
    std::unique_lock lock(_mutex);
    _dismissing = true;
    _added.notify_all();
    _fewer.wait(lock, [this] { return int(_threads.size()) <= _unfinished; });
    _dismissing = false;
    std::thread last = std::move(_ended);
    lock.unlock();
    if (last.joinable())
        last.join();
}

struct Completion::State {
    std::atomic<bool> finished = false;
    std::mutex mutex; ///< held while `finished` changes
    std::condition_variable changed;
};

Completion::Completion() : _state(std::make_shared<State>()) {}

void Completion::finish() const {
    const std::shared_ptr<State> state = _state; // the waiting thread may destroy this object from here on
    {
        const std::lock_guard lock(state->mutex);
        state->finished = true;
        state->changed.notify_all();
    }
    mainQueue().wake();
}

void Completion::wait() const {
    if (!onMainThread())
        return waitUndisturbed();
    const std::shared_ptr<State> state = _state;
    mainQueue().serveUntil([&state] { return state->finished.load(); }, Clock::time_point::max());
}

void Completion::waitUndisturbed() const {
    const std::shared_ptr<State> state = _state;
    std::unique_lock lock(state->mutex);
    state->changed.wait(lock, [&state] { return state->finished.load(); });
}

bool onMainThread() {
    static thread_local const bool first = gettid() == getpid();
    return first;
}

int &heldLocks() {
    static thread_local int count = 0;
    return count;
}

void waitInMain(const Job &job) {
    Q_ASSERT_X(heldLocks() == 0, "inMain", "the main thread may wait for a lock that this thread holds");
    std::exception_ptr exception;
    const Completion done;
    mainQueue().add([&job, &exception, done] {
        try {
            job();
        } catch (...) {
            exception = std::current_exception();
        }
        done.finish();
    });
    done.wait();
    if (exception)
        std::rethrow_exception(exception);
}

void inMainAsync(Job job) {
    if (onMainThread())
        run(job);
    else
        mainQueue().add(std::move(job));
}

void inMainAfter(double seconds, Job job) {
    if (seconds <= 0) {
        mainQueue().add(std::move(job));
        return;
    }
    const auto delay = std::chrono::ceil<std::chrono::milliseconds>(std::chrono::duration<double>(seconds));
    inMainAsync([delay, job = std::move(job)] { QTimer::singleShot(delay, [job] { run(job); }); });
}

static thread_local bool isOneOfMany = false;

OneOfMany::OneOfMany() : _before(std::exchange(isOneOfMany, true)) {}
OneOfMany::~OneOfMany() { isOneOfMany = _before; }
bool OneOfMany::isHere() { return isOneOfMany; }

void async(Job job) {
    if (OneOfMany::isHere())
        job = [job = std::move(job)] {
            const OneOfMany here;
            job();
        };
    pool().add(std::move(job));
}

namespace {

struct ParallelCalls {
    void run() {
        for (int index = next++; index < count; index = next++) {
            try {
                if (!failed)
                    function(index);
            } catch (...) {
                if (!failed.exchange(true))
                    exception = std::current_exception();
            }
            if (--unfinished == 0)
                finished.finish();
        }
    }

    /// Belongs to the caller, which waits until the last call has finished.
    const std::function<void(int)> &function;
    const int count;
    std::atomic<int> next = 0;
    std::atomic<int> unfinished = count;
    std::atomic<bool> failed = false;
    std::exception_ptr exception = nullptr; ///< the first one that was thrown
    Completion finished = {};
};

} // namespace

void parallelCalls(int count, const std::function<void(int)> &function, void (Completion::*wait)() const) {
    if (count <= 0)
        return;
    const std::shared_ptr<ParallelCalls> calls(new ParallelCalls{function, count});
    const bool isAlone = OneOfMany::isHere() && pool().isFull();
    const int threads = isAlone ? 1 : std::min<int>(count, std::thread::hardware_concurrency());
    for (int helper = 1; helper < threads; ++helper)
        async([calls] { calls->run(); });
    calls->run();
    (calls->finished.*wait)();
    if (calls->exception)
        // Moved, so that no helper thread destroys the exception.
        std::rethrow_exception(std::exchange(calls->exception, nullptr));
}

struct SerialQueue::State {
    static void add(const std::shared_ptr<State> &state, Job job) {
        {
            const std::lock_guard lock(state->mutex);
            state->waiting.push_back(std::move(job));
            if (std::exchange(state->running, true))
                return;
        }
        platform::async([state] { state->runAll(); });
    }

    void runAll() {
        while (const std::optional<Job> job = next())
            if (!pool().finishing)
                run(*job);
    }

    std::optional<Job> next() {
        const std::lock_guard lock(mutex);
        running = !waiting.empty();
        if (!running)
            return {};
        Job job = std::move(waiting.front());
        waiting.pop_front();
        return job;
    }

    std::mutex mutex; ///< guards the following members
    std::deque<Job> waiting;
    bool running = false; ///< a thread is running the jobs one after another
};

SerialQueue::SerialQueue() : _state(std::make_shared<State>()) {}

void SerialQueue::async(Job job) { State::add(_state, std::move(job)); }

/// Serves calls to the main thread until no job runs; either may start the other. Returns false if the
/// deadline has passed.
static bool serveJobs(Clock::time_point deadline) {
    const auto idle = [] { return !pool().isBusy(); };
    bool finished = false;
    do
        finished = mainQueue().serveUntil(idle, deadline);
    while (finished && mainQueue().serveNext());
    return finished;
}

static Clock::time_point after(double seconds) {
    return Clock::now() + std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(seconds));
}

bool finishBackground(double seconds) {
    pool().finishing = true;
    const bool finished = serveJobs(after(seconds));
    pool().dismiss();
    pool().finishing = false;
    return finished;
}

bool isFinishing() { return pool().finishing; }

static bool waitUntil(Clock::time_point deadline) {
    const bool served = mainQueue().serveNext() || pool().isBusy();
    serveJobs(deadline);
    return served;
}

bool waitForBackground() { return waitUntil(Clock::time_point::max()); }
bool waitForBackground(double seconds) { return waitUntil(after(seconds)); }

/// Used by the main thread only.
static std::function<void(const QString &)> exceptionHandler;

void setExceptionHandler(std::function<void(const QString &reason)> handler) {
    exceptionHandler = std::move(handler);
}

static QString reasonOfException() {
    try {
        throw;
    } catch (const std::exception &exception) {
        return QString::fromUtf8(exception.what());
    } catch (...) {
        return QCoreApplication::translate("Threads", "Unknown reason");
    }
}

void reportException() {
    const QString reason = reasonOfException();
    qCWarning(logger) << "exception:" << reason;
    inMainAfter(0, [reason] {
        if (exceptionHandler)
            exceptionHandler(reason);
    });
}

} // namespace platform
