#pragma once

#include <QCoreApplication>
#include <QScopeGuard>
#include <memory>

class QMTaskController;

/// Lets one task at a time work on a document's tracks. Others wait in line, say so in their progress, and
/// can be cancelled while they do.
///
/// Whoever has the access gets it again at once, and releases it as often. The main thread never waits for
/// it: where another would, it gets no for an answer.
class QMAccessController {
    Q_DECLARE_TR_FUNCTIONS(QMAccessController)
public:
    QMAccessController();
    /// Cancels all that wait and work, and waits for them.
    ~QMAccessController();

    /// Takes a place in line for a task that asks for access later, on another thread.
    void joinLine(const std::shared_ptr<QMTaskController> &task);
    /// No: the task was cancelled while it waited. Without a task it goes before all that wait.
    [[nodiscard]] bool accessWithTask(const std::shared_ptr<QMTaskController> &task);
    /// The same without a task, for at most that many seconds; 0 never waits.
    [[nodiscard]] bool access(double seconds);

    void releaseAccess();
    /// Releases at the end of the scope.
    [[nodiscard]] auto autoreleaseAccess() {
        return qScopeGuard([this] { releaseAccess(); });
    }

    /// By another thread, or by a task that is next in line.
    bool beingAccessed() const;

    /// Waits until they have ended. The main thread goes on serving them meanwhile.
    void cancelAllTasks();

private:
    struct State;
    const std::unique_ptr<State> _state;
};
