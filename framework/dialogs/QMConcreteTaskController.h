#pragma once

#include <QDialog>
#include <memory>

class QMTaskController;
class QMTaskView;
class QScrollArea;

/// The window in which running tasks show how far they are, one below the other. A task with a window of its
/// own stands as a sheet on that, or within it.
class QMConcreteTaskController : public QDialog {
    Q_OBJECT
public:
    /// For QMTaskController::setViewMaker.
    static std::unique_ptr<QMTaskView> viewForTask(const std::shared_ptr<QMTaskController> &task);
    /// For a task's own makeView: the same with a widget below its progress, such as a level meter. The view
    /// takes it.
    static std::unique_ptr<QMTaskView> viewWithWidget(const std::shared_ptr<QMTaskController> &task,
                                                      QWidget *widget);

    /// The one that all tasks share which have no window of their own. Null: no such task is shown.
    static QMConcreteTaskController *sharedWindow();

    /// Closing the window of a sheet cancels its task. The shared window only goes out of sight, until the
    /// next task comes or somebody shows it.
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
