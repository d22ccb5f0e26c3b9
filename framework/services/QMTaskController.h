#pragma once

#include "framework/services/QMProcessing.h"

#include <QCoreApplication>
#include <functional>
#include <memory>

class QMTaskView;
struct QMTaskStatus;
class QWidget;

/// A piece of work that may take long. It has a name, shows its progress and the remaining time, and can be
/// paused and cancelled. It appears on the screen only if it takes long enough. While it runs, the computer
/// doesn't go to sleep, and if it ends in the background, the user is notified.
///
/// The worker owns it, together with functions that the main thread will run for it later.
class QMTaskController : public QMProcessing, public std::enable_shared_from_this<QMTaskController> {
    Q_DECLARE_TR_FUNCTIONS(QMTaskController)
public:
    /// Returns a task that has been started.
    static std::shared_ptr<QMTaskController> taskWithName(const QString &name);
    /// With a window, the progress is shown as a sheet on it, otherwise in a window that all tasks share.
    explicit QMTaskController(QWidget *parent = nullptr);
    ~QMTaskController() override;
    QWidget *parent() const; ///< returns null also if the window has been destroyed; main thread only
    /// Shows the progress inside a window, which stays usable. With null, it is shown in the shared window
    /// from now on. Main thread only.
    void showIn(QWidget *window);
    QWidget *place() const; ///< returns the window of showIn(), or null; main thread only

    void startTaskWithName(const QString &name);
    /// Shows the task until it ends, however long it takes.
    void showAtOnce();
    void stopTask();
    bool isRunning() const;

    bool progressTask(double fraction) override;
    bool cancelled() const override; ///< stays true until the task is started again
    void cancel() override;
    void togglePause() override;
    bool paused() const override;
    void startIndeterminate() override; ///< also shows the task at once
    void stopIndeterminate() override;
    bool canCancel() const override;
    void setCanCancel(bool can) override;
    void setCanPause(bool can) override;
    QString taskName() const override;
    void setTaskName(const QString &name) override;

    /// Sets the title of the notification at the end: by default "Sound Effect".
    void setNotificationType(const QString &type);
    /// Sets the file on which the task works. Its icon is shown with the progress.
    void setFile(const QString &path);

    /// Sets the function that creates the views of tasks. A view may only have a weak pointer to its task.
    /// Without a function, nothing is shown.
    using ViewMaker = std::function<std::unique_ptr<QMTaskView>(const std::shared_ptr<QMTaskController> &)>;
    static void setViewMaker(ViewMaker maker);

    /// Returns whether to show work that has done this fraction after that many seconds.
    static bool takesLong(double seconds, double fraction);
    static QString timeLeft(double seconds, double fraction);

protected:
    /// Creates the view when the task appears, on the main thread. Override this to show more than other
    /// tasks. If it returns null, nothing is shown.
    virtual std::unique_ptr<QMTaskView> makeView();

private:
    struct State;
    QMTaskStatus status() const;
    template <class Change> void change(const Change &change);
    void updateView();
    void showStatus();

    const std::unique_ptr<State> _state;
};
