#pragma once

#include <QString>
#include <concepts>
#include <functional>
#include <memory>
#include <optional>

namespace platform {

/// What is run later, or on another thread. Functions that return something don't convert to it: their Result
/// would be lost there.
///
/// A job owns what it uses: a shared pointer to the model, a QPointer to a widget, never a bare `this`.
class Job : public std::function<void()> {
public:
    template <class F>
        requires(!std::derived_from<std::remove_cvref_t<F>, Job> && std::is_void_v<std::invoke_result_t<F &>>)
    Job(F &&function) : std::function<void()>(std::forward<F>(function)) {}
};

/// Something that another thread will finish. A main thread that waits here goes on serving the calls for it,
/// in their order, and nothing else: no user event is handled. A served call may change or close the object
/// that waits. Copies are the same completion.
class Completion {
public:
    Completion();
    void finish() const;
    void wait() const;
    /// Serves no calls. For painting, where none of them may open or paint another window.
    void waitUndisturbed() const;

private:
    struct State;
    std::shared_ptr<State> _state;
};

bool onMainThread();

/// Locks of this thread that the main thread may want: each counts itself here. inMain would wait for ever
/// with one of them, so it asserts that there is none.
int &heldLocks();

void waitInMain(const Job &job);

/// Runs a function on the main thread, waits, and returns or throws what it does. Not for callbacks of
/// libraries that hold a lock of their own: they take inMainAsync.
template <class F> auto inMain(F &&function) -> std::invoke_result_t<F &> {
    using Returned = std::invoke_result_t<F &>;
    if (onMainThread())
        return function();
    if constexpr (std::is_void_v<Returned>) {
        waitInMain(std::ref(function));
    } else {
        std::optional<Returned> returned;
        waitInMain([&] { returned.emplace(function()); });
        return *std::move(returned);
    }
}

/// Runs a job on the main thread: at once when called there, else soon, in the order of the calls.
void inMainAsync(Job job);

/// Runs a job on the main thread, always later: with 0 seconds behind the calls that wait already.
void inMainAfter(double seconds, Job job);

/// Runs a job in the background, on an idle thread or a new one, so that jobs may wait for each other.
void async(Job job);

void parallelCalls(int count, const std::function<void(int)> &function, void (Completion::*wait)() const);

/// Calls a function with 0 to count - 1, on all cores. The caller takes part. After an exception no further
/// call begins, and the caller gets it.
template <class F>
    requires std::is_void_v<std::invoke_result_t<F &, int>>
void parallel(int count, F &&function) {
    parallelCalls(count, std::ref(function), &Completion::wait);
}

/// The same for painting: no other call is served meanwhile. So the function must not need the main thread.
template <class F>
    requires std::is_void_v<std::invoke_result_t<F &, int>>
void parallelUndisturbed(int count, F &&function) {
    parallelCalls(count, std::ref(function), &Completion::waitUndisturbed);
}

/// Runs jobs one after another in the background. May be destroyed while jobs wait: they still run.
class SerialQueue {
public:
    SerialQueue();
    void async(Job job);
    /// Waits for the job, and throws what it throws. A job must not call this for its own queue.
    void sync(const Job &job);

private:
    struct State;
    std::shared_ptr<State> _state;
};

/// For the end of the program, after the event loop: serves the jobs that run until they are done. Those that
/// wait in a SerialQueue are dropped, unless somebody waits for them in sync(). No: something runs on after
/// that time, and the process should end without destroying what it uses (std::_Exit).
bool finishBackground(double seconds);
/// While that waits: a job that nobody needs any more may give up.
bool isFinishing();

/// Serves the jobs that run until there are none. No: there were none. For programs that drive the editor and
/// want to see what came of a command: events in between are theirs to process.
bool waitForBackground();

/// Exceptions that leave a job which nobody waits for are logged, and told to this handler on the main
/// thread.
void setExceptionHandler(std::function<void(const QString &reason)> handler);

/// In a catch block: does the same with the exception that was caught.
void reportException();

} // namespace platform
