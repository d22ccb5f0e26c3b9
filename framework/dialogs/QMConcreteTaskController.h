#pragma once

#include <QDialog>
#include <memory>

class QMTaskController;
class QMTaskView;
class QScrollArea;

/// The window that lists the running tasks with their progress. A task that belongs to a window is shown in a
/// sheet on that window, or inside it.
class QMConcreteTaskController : public QDialog {
    Q_OBJECT
public:
    /// Makes the view of a task. Pass this function to QMTaskController::setViewMaker.
    static std::unique_ptr<QMTaskView> viewForTask(const std::shared_ptr<QMTaskController> &task);
    /// For a task's own makeView: makes the same view with a widget below its progress, such as a level
    /// meter. The view becomes the parent of the widget.
    static std::unique_ptr<QMTaskView> viewWithWidget(const std::shared_ptr<QMTaskController> &task,
                                                      QWidget *widget);

    /// Returns the window for all tasks that don't belong to a window, or null if there is no such task.
    static QMConcreteTaskController *sharedWindow();

    /// Closing a sheet cancels its task. Closing the shared window only hides it, until the next task begins
    /// or the user shows it.
    void reject() override;

private:
    class View;
    explicit QMConcreteTaskController(QWidget *parent);
    static QMConcreteTaskController &windowForTask(const QMTaskController &task);

    void addView(QWidget *view);
    void removeView(QWidget *view);
    void moveAside();
    void fitHeight();

    QScrollArea *_scrollArea;
};
