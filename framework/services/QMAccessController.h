#pragma once

#include <QCoreApplication>
#include <QScopeGuard>
#include <memory>

class QMTaskController;

/// Gives one task at a time access to a document's tracks. The others wait in a line, say so in their
/// progress, and can be cancelled.
///
/// A thread that has the access can get it again, and has to release it as often. The main thread never
/// waits: it gets false instead.
class QMAccessController {
    Q_DECLARE_TR_FUNCTIONS(QMAccessController)
public:
    QMAccessController();
    /// Cancels all tasks that wait or work, and waits for them to end.
    ~QMAccessController();

    /// Reserves a place in the line for a task that will ask for access later, on another thread.
    void joinLine(const std::shared_ptr<QMTaskController> &task);
    /// Waits for access. Returns false if the task was cancelled meanwhile. A caller without a task goes to
    /// the front of the line.
    [[nodiscard]] bool accessWithTask(const std::shared_ptr<QMTaskController> &task);
    /// Waits for access for at most that many seconds, without a task. 0 never waits.
    [[nodiscard]] bool access(double seconds);

    void releaseAccess();
    /// Releases the access at the end of the scope.
    [[nodiscard]] auto autoreleaseAccess() {
        return qScopeGuard([this] { releaseAccess(); });
    }

    /// Returns whether another thread has the access, or a task is next in line.
    bool beingAccessed() const;

    /// Waits until the tasks have ended. If it is called on the main thread, their calls to it are still
    /// served.
    void cancelAllTasks();

private:
    struct State;
    const std::unique_ptr<State> _state;
};
