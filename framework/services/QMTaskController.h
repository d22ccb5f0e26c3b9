#pragma once

#include "framework/services/QMProcessing.h"

#include <QPointer>
#include <QWidget>
#include <memory>

/// A piece of work that may take long: it has a name, tells how far it is and how much time is left, and can
/// be paused and cancelled. It decides by itself whether it takes long enough to show that to the user; while
/// it runs the computer doesn't fall asleep, and where it ends in the background the user is told.
///
/// Held by the worker; what the main thread does for it later holds it too.
class QMTaskController : public QMProcessing, public std::enable_shared_from_this<QMTaskController> {
public:
    /// A started one.
    static std::shared_ptr<QMTaskController> taskWithName(const QString &name);
    /// With a window, progress is shown as a sheet on it, else in the window that all tasks share.
    explicit QMTaskController(QWidget *parent = nullptr);
    ~QMTaskController() override;

    void startTaskWithName(const QString &name);
    void stopTask();
    bool isRunning() const;

    bool progressTask(double fraction) override;
    bool cancelled() const override;
    void cancel() override;
    void togglePause() override;
    bool paused() const override;
    void startIndeterminate() override;
    void stopIndeterminate() override;
    bool canCancel() const override;
    void setCanCancel(bool can) override;
    void setCanPause(bool can) override;
    QString taskName() const override;
    void setTaskName(const QString &name) override;

    /// The title of the notice at the end: "Sound Effect" unless told otherwise.
    void setNotificationType(const QString &type);

private:
    struct State;
    const std::unique_ptr<State> _state;
};
