#pragma once

#include "framework/services/QMProcessing.h"

#include <QCoreApplication>
#include <functional>
#include <memory>

class QMTaskView;
struct QMTaskStatus;
class QWidget;

/// A piece of work that may take long: it has a name, tells how far it is and how much time is left, and can
/// be paused and cancelled. It decides by itself whether it takes long enough to show that to the user; while
/// it runs the computer doesn't fall asleep, and where it ends in the background the user is told.
///
/// Held by the worker; what the main thread does for it later holds it too.
class QMTaskController : public QMProcessing, public std::enable_shared_from_this<QMTaskController> {
    Q_DECLARE_TR_FUNCTIONS(QMTaskController)
public:
    /// A started one.
    static std::shared_ptr<QMTaskController> taskWithName(const QString &name);
    /// With a window, progress is shown as a sheet on it, else in the window that all tasks share.
    explicit QMTaskController(QWidget *parent = nullptr);
    ~QMTaskController() override;
    QWidget *parent() const; ///< null also when it is gone. The main thread's.
    /// Shows progress within a window, which stays usable. With null, from now on as if it had none. The main
    /// thread's.
    void showIn(QWidget *window);
    QWidget *place() const; ///< that window, or null. The main thread's.

    void startTaskWithName(const QString &name);
    /// Until it ends, however long it takes.
    void showAtOnce();
    void stopTask();
    bool isRunning() const;

    bool progressTask(double fraction) override;
    bool cancelled() const override; ///< until it is started again
    void cancel() override;
    void togglePause() override;
    bool paused() const override;
    void startIndeterminate() override; ///< shows the task at once
    void stopIndeterminate() override;
    bool canCancel() const override;
    void setCanCancel(bool can) override;
    void setCanPause(bool can) override;
    QString taskName() const override;
    void setTaskName(const QString &name) override;

    /// The title of the notice at the end: "Sound Effect" unless told otherwise.
    void setNotificationType(const QString &type);
    /// The file that it works on: its icon is shown with the task.
    void setFile(const QString &path);

    /// Makes the views of tasks. The view keeps no more than a weak pointer to its task. Without a maker
    /// nothing is shown.
    using ViewMaker = std::function<std::unique_ptr<QMTaskView>(const std::shared_ptr<QMTaskController> &)>;
    static void setViewMaker(ViewMaker maker);

    /// Whether work that is so far after so many seconds is worth showing.
    static bool takesLong(double seconds, double fraction);
    static QString timeLeft(double seconds, double fraction);

protected:
    /// For tasks that show more than others. On the main thread, when the task appears. Null: nothing is
    /// shown.
    virtual std::unique_ptr<QMTaskView> makeView();

private:
    struct State;
    QMTaskStatus status() const;
    template <class Change> void change(const Change &change);
    void updateView();
    void showStatus();

    const std::unique_ptr<State> _state;
};
