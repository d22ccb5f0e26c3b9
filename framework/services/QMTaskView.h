#pragma once

#include <QString>

/// What the user sees of a running task.
struct QMTaskStatus {
    QString name;            ///< as what it was started
    QString taskName;        ///< what it does at the moment
    double progress = 0;     ///< 0 to 1
    QString timeLeft = "--"; ///< in words
    bool indeterminate = false;
    bool paused = false;
    bool cancelled = false; ///< but the worker has not yet ended
    bool canCancel = true;
    bool canPause = true;
    QString file = {}; ///< that it works on, whose icon is shown; empty: none
};

/// Shows one task for as long as it lives, with buttons for QMTaskController::cancel and togglePause. The
/// main thread's.
class QMTaskView {
public:
    virtual ~QMTaskView() = default;
    virtual void show(const QMTaskStatus &status) = 0;
};
