#pragma once

#include <memory>

class QMTaskController;

/// Lets one task at a time work on a track. Others wait in line, say so in their progress, and can be
/// cancelled while they do.
class QMAccessController {
public:
    QMAccessController();
    /// Cancels all that wait and work, and waits for them.
    ~QMAccessController();

    /// No: the task was cancelled while it waited. Without a task it goes before all that wait. Whoever has
    /// the access gets it again at once, and releases it as often.
    bool accessWithTask(const std::shared_ptr<QMTaskController> &task);
    /// The same for at most that many seconds; 0 never waits.
    bool access(double seconds);
    void releaseAccess();

    /// By another thread. The main thread asks this; it never waits for the access.
    bool beingAccessed() const;
    /// The main thread's: goes on serving the tasks while they end.
    void cancelAllTasks();

private:
    struct State;
    const std::unique_ptr<State> _state;
};
