#pragma once

#include <QString>

/// Receives the progress of work, and tells the worker to stop: a task, or one step of a task. Thread-safe.
class QMProcessing {
public:
    virtual ~QMProcessing() = default;

    /// Reports the part of the work that is done, from 0 to 1. Returns true if the user has cancelled, and
    /// the worker has to end. Waits while the task is paused. It is fast enough to be called for every block.
    virtual bool progressTask(double fraction) = 0;
    virtual bool cancelled() const = 0;
    virtual void cancel() = 0;
    virtual void togglePause() = 0;
    virtual bool paused() const = 0;

    /// Between these calls, the remaining time is unknown. They can be nested.
    virtual void startIndeterminate() = 0;
    virtual void stopIndeterminate() = 0;

    virtual bool canCancel() const = 0;
    virtual void setCanCancel(bool can) = 0;
    virtual void setCanPause(bool can) = 0;
    virtual QString taskName() const = 0;
    virtual void setTaskName(const QString &name) = 0;

    /// Begins the next step, if the task has several.
    virtual void startNextTask() {}
};
