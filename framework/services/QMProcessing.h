#pragma once

#include <QString>

/// Whatever takes reports of progress and can tell the worker to stop: a task, or one step of it. Any thread.
class QMProcessing {
public:
    virtual ~QMProcessing() = default;

    /// What is done of the whole, 0 to 1. Yes: the user has cancelled, and the worker ends. Holds the worker
    /// up while the task is paused. Cheap enough for every block.
    virtual bool progressTask(double fraction) = 0;
    virtual bool cancelled() const = 0;
    virtual void cancel() = 0;
    virtual void togglePause() = 0;
    virtual bool paused() const = 0;

    /// Between the two nobody can say how much is left. They nest.
    virtual void startIndeterminate() = 0;
    virtual void stopIndeterminate() = 0;

    virtual bool canCancel() const = 0;
    virtual void setCanCancel(bool can) = 0;
    virtual void setCanPause(bool can) = 0;
    virtual QString taskName() const = 0;
    virtual void setTaskName(const QString &name) = 0;

    /// Goes on to the next step, where the task has steps.
    virtual void startNextTask() {}
};
