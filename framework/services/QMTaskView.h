#pragma once

#include <QString>

/// The visible state of a running task.
struct QMTaskStatus {
    QString name;            ///< the name with which it was started
    QString taskName;        ///< the present activity
    double progress = 0;     ///< from 0 to 1
    QString timeLeft = "--"; ///< as text
    bool indeterminate = false;
    bool paused = false;
    bool cancelled = false; ///< but the worker hasn't ended yet
    bool canCancel = true;
    bool canPause = true;
    QString file = {}; ///< the file whose icon is shown; empty for none
};

/// Shows one task during its own lifetime, with buttons for QMTaskController::cancel and togglePause. Main
/// thread only.
class QMTaskView {
public:
    virtual ~QMTaskView() = default;
    virtual void show(const QMTaskStatus &status) = 0;
};
