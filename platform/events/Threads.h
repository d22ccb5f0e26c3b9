#pragma once

#include <QString>
#include <concepts>
#include <functional>
#include <memory>
#include <optional>

namespace platform {

/// A function to run later or on another thread. Functions that return a value don't convert to it, because a
/// Result would be lost.
///
/// A job that may outlive its maker owns the objects that it uses: it has a shared pointer to the model, a
/// QPointer to a widget, never a bare `this`.
class Job : public std::function<void()> {
public:
    template <class F>
        requires(!std::derived_from<std::remove_cvref_t<F>, Job> && std::is_void_v<std::invoke_result_t<F &>>)
    Job(F &&function) : std::function<void()>(std::forward<F>(function)) {}
};

/// Lets threads wait until another one has finished its work. While the main thread waits here, it runs the
/// functions that other threads pass to it, in their order, but handles no user events. Such a function may
/// change or close the object that waits. Copies refer to the same completion.
class Completion {
public:
    Completion();
    void finish() const;
    void wait() const;
    /// Waits without running functions of other threads, for painting: they might open or paint another
    /// window.
    void waitUndisturbed() const;

private:
    struct State;
    std::shared_ptr<State> _state;
};

bool onMainThread();

/// Returns the number of locks that this thread holds and that the main thread may need. Each lock counts
/// itself here. inMain asserts that there is none, because it would otherwise never return.
int &heldLocks();

void waitInMain(const Job &job);

/// Runs a function on the main thread, waits, and returns its result or throws its exception. Callbacks of
/// libraries that hold a lock of their own must use inMainAsync instead.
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

/// Runs a job on the main thread: at once if called there, otherwise soon, in the order of the calls.
void inMainAsync(Job job);

/// Runs a job on the main thread, always later: with 0 seconds, after the jobs that are already queued.
void inMainAfter(double seconds, Job job);

/// Runs a job in the background, on an idle thread or a new one, so jobs may wait for each other.
void async(Job job);

void parallelCalls(int count, const std::function<void(int)> &function, void (Completion::*wait)() const);

/// Calls a function with the numbers 0 to count - 1, on all cores including the caller's thread. After an
/// exception no further call begins, and the caller gets the exception.
template <class F>
    requires std::is_void_v<std::invoke_result_t<F &, int>>
void parallel(int count, F &&function) {
    parallelCalls(count, std::ref(function), &Completion::wait);
}

/// The same for painting: the main thread runs no other functions while it waits, so this one must not need
/// the main thread.
template <class F>
    requires std::is_void_v<std::invoke_result_t<F &, int>>
void parallelUndisturbed(int count, F &&function) {
    parallelCalls(count, std::ref(function), &Completion::waitUndisturbed);
}

/// Runs jobs one after another in the background. When the queue is destroyed, jobs that still wait are run
/// all the same.
class SerialQueue {
public:
    SerialQueue();
    void async(Job job);

private:
    struct State;
    std::shared_ptr<State> _state;
};

/// Waits at the end of the program, after the event loop, for running jobs, and runs the functions that they
/// pass to the main thread. Jobs that wait in a SerialQueue are dropped. Returns false if a job still runs
/// after that time; the process should then end without destroying what the job uses (std::_Exit).
bool finishBackground(double seconds);
/// Returns true while finishBackground() waits: a job whose result nobody needs any more may give up.
bool isFinishing();

/// Waits until no job runs, and runs the functions that jobs pass to the main thread. Returns false if there
/// were no jobs. For programs that drive the editor and want to see the result of a command; they have to
/// process events themselves.
bool waitForBackground();
/// Does the same, but returns at the latest after some seconds, for jobs that may wait for events.
bool waitForBackground(double seconds);

/// Sets a handler for exceptions that leave a job for which nobody waits. They are logged, and the handler is
/// called on the main thread.
void setExceptionHandler(std::function<void(const QString &reason)> handler);

/// Reports the current exception in the same way. Call this in a catch block.
void reportException();

} // namespace platform
