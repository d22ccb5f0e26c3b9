/*
 * Builds a widget for each task from a form and puts it in one of three places: the panel at the
 * task's place, a sheet on its parent's window, or one shared window for all other tasks. A View
 * fills this widget from each status it is given, and its buttons call the task. Destroying the
 * View takes the widget out of its container, and a window that loses its last widget hides and
 * deletes itself. The container owns the widget, so either side may go first.
 */
#include "framework/dialogs/QMConcreteTaskController.h"

#include "framework/dialogs/TaskPanel.h"
#include "framework/services/QMTaskController.h"
#include "framework/services/QMTaskView.h"
#include "platform/base/Text.h"
#include "platform/desktop/Appearance.h"
#include "platform/desktop/Forms.h"
#include "platform/desktop/WindowFrames.h"

#include <QGridLayout>
#include <QLabel>
#include <QMimeDatabase>
#include <QPointer>
#include <QProgressBar>
#include <QScreen>
#include <QScrollArea>
#include <QToolButton>
#include <QVBoxLayout>
#include <algorithm>

/// The greatest height of the window, unless the user enlarges it.
static constexpr int HighestWindow = 540;

/// The view of one task in the window.
class QMConcreteTaskController::View : public QMTaskView {
public:
    View(const std::shared_ptr<QMTaskController> &task, QWidget *more);
    ~View() override;
    void show(const QMTaskStatus &status) override;

private:
    template <class Widget> Widget &part(const char *name) const {
        return *_widget->findChild<Widget *>(name);
    }
    void showText(const char *name, const QString &text) const;
    void showIcon(const QString &file) const;

    // Guarded, because the container owns the widget once it is added and may delete it before
    // this view goes. Then show and the destructor do nothing.
    QPointer<QWidget> _widget = new QWidget;
};

QMConcreteTaskController::View::View(const std::shared_ptr<QMTaskController> &task, QWidget *more) {
    platform::loadForm("TaskController", _widget);
    if (more)
        part<QGridLayout>("layout").addWidget(more, 3, 1);
    // The buttons hold the task weakly, so they don't prolong its life, and a click after its end
    // does nothing.
    const std::weak_ptr weak = task;
    const auto connectButton = [&](const char *name, void (QMTaskController::*action)()) {
        QObject::connect(&part<QToolButton>(name), &QToolButton::clicked, _widget, [weak, action] {
            if (const auto task = weak.lock())
                (task.get()->*action)();
        });
    };
    connectButton("cancel", &QMTaskController::cancel);
    connectButton("pause", &QMTaskController::togglePause);
    if (task->place())
        TaskPanel::of(*task->place()).addView(_widget);
    else
        windowForTask(*task).addView(_widget);
}

QMConcreteTaskController::View::~View() {
    if (!_widget)
        return;
    // The parent shows which container took the widget. In a window, that parent is the content of
    // the scroll area, so the dialog itself is found through window().
    if (auto *panel = dynamic_cast<TaskPanel *>(_widget->parentWidget()))
        panel->removeView(_widget);
    else
        static_cast<QMConcreteTaskController *>(_widget->window())->removeView(_widget);
}

void QMConcreteTaskController::View::show(const QMTaskStatus &status) {
    if (!_widget)
        return;
    showIcon(status.file);
    showText("name", status.name);
    const QString left = status.timeLeft == "--" ? QString() : tr("%1 left").arg(status.timeLeft);
    QStringList state{status.taskName, left};
    // Drops empty parts, so that no dash is left over: "Export" without a time left is shown as
    // "Export", not as "Export – ".
    state.removeAll({});
    showText("state", state.join(" – "));

    auto &progress = part<QProgressBar>("progress");
    // With a minimum and maximum of 0, a QProgressBar shows that it is busy instead of an amount.
    // Otherwise the bar counts thousandths: a progress of 0.256 is 256.
    progress.setMaximum(status.indeterminate ? 0 : 1000);
    progress.setValue(qRound(status.progress * 1000));

    part<QToolButton>("cancel").setEnabled(status.canCancel && !status.cancelled);
    auto &pause = part<QToolButton>("pause");
    pause.setEnabled(status.canPause && !status.cancelled);
    pause.setIcon(platform::tintedIcon(status.paused ? ":/icons/play.svg" : ":/icons/pause.svg"));
    pause.setText(status.paused ? tr("Resume") : tr("Pause"));
    pause.setToolTip(pause.text());
}

/// Shows the icon for the file's type, found by its name: the file may not exist yet, or lie on a slow
/// network.
void QMConcreteTaskController::View::showIcon(const QString &file) const {
    auto &label = part<QLabel>("icon");
    // The tooltip remembers which file the icon belongs to, so the type is looked up only when the
    // file changes and not with every status.
    if (label.toolTip() == platform::asToolTip(file))
        return;
    label.setToolTip(platform::asToolTip(file));
    const QMimeType type = QMimeDatabase().mimeTypeForFile(file, QMimeDatabase::MatchExtension);
    // Themes often lack icons for single types, so the generic one is the fallback. If that is
    // missing too, the label is hidden.
    const QIcon icon = QIcon::fromTheme(type.iconName(), QIcon::fromTheme(type.genericIconName()));
    label.setPixmap(icon.pixmap(32));
    label.setHidden(icon.isNull());
}

/// Shortens long texts, such as names of files, so that the window doesn't grow.
void QMConcreteTaskController::View::showText(const char *name, const QString &text) const {
    auto &label = part<QLabel>(name);
    // The text is cut for the current width of the label. The middle is left out, so that the
    // beginning and the extension of a file name stay readable, and the tooltip has the full text.
    label.setText(label.fontMetrics().elidedText(text, Qt::ElideMiddle, label.width()));
    label.setToolTip(platform::asToolTip(text));
}

std::unique_ptr<QMTaskView>
QMConcreteTaskController::viewForTask(const std::shared_ptr<QMTaskController> &task) {
    return viewWithWidget(task, nullptr);
}

std::unique_ptr<QMTaskView>
QMConcreteTaskController::viewWithWidget(const std::shared_ptr<QMTaskController> &task, QWidget *widget) {
    return std::make_unique<View>(task, widget);
}

/// Null while it contains no task.
static QMConcreteTaskController *shared = nullptr;

QMConcreteTaskController *QMConcreteTaskController::sharedWindow() { return shared; }

QMConcreteTaskController &QMConcreteTaskController::windowForTask(const QMTaskController &task) {
    // Each task with a parent gets a sheet of its own, so a sheet holds a single task. reject
    // relies on that when it looks for the cancel button.
    if (task.parent())
        return *new QMConcreteTaskController(task.parent()->window());
    if (!shared)
        shared = new QMConcreteTaskController(nullptr);
    return *shared;
}

QMConcreteTaskController::QMConcreteTaskController(QWidget *parent) :
    QDialog(parent, parent ? Qt::Dialog : Qt::Tool), _scrollArea(new QScrollArea) {
    setWindowTitle(tr("Activity"));
    setWindowModality(parent ? Qt::WindowModal : Qt::NonModal);
    setAttribute(Qt::WA_ShowWithoutActivating, !parent);

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(_scrollArea);
    auto *views = new QWidget;
    new QVBoxLayout(views);
    views->layout()->setContentsMargins({});
    views->layout()->setSpacing(0);
    _scrollArea->setWidget(views);
    _scrollArea->setWidgetResizable(true);
    _scrollArea->setAccessibleName(windowTitle());
    _scrollArea->setFrameShape(QFrame::NoFrame);
    _scrollArea->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);

    // The height is only a start, as addView calls fitHeight before it shows the window.
    resize(400, 0);
    platform::rememberFrame(this, parent ? "QMVelmoraAttachedActivityViewer" : "QMVelmoraActivityViewer");
    // WA_Moved tells whether a position has been set. Without it, QDialog places a sheet over its
    // parent when it appears, and the shared window goes to its default place.
    if (parent)
        setAttribute(Qt::WA_Moved, false); // a sheet keeps its width and its place on its window
    else if (!testAttribute(Qt::WA_Moved))
        moveAside();
}

/// Moves the window to the right edge of the screen, with room below for more tasks, because it may appear
/// while the user is working.
void QMConcreteTaskController::moveAside() {
    constexpr int Margin = 24;
    const QRect room = screen()->availableGeometry();
    // With 1920 x 1080 pixels available from 0, 0 and a width of 400, the window goes to 1495,
    // 515. On a low screen the top edge wins, so that the title bar stays within reach.
    move(room.right() - width() - Margin, std::max(room.top(), room.bottom() - HighestWindow - Margin));
}

void QMConcreteTaskController::addView(QWidget *view) {
    _scrollArea->widget()->layout()->addWidget(view);
    // Must come before fitHeight, because the layout counts a hidden widget as having no height.
    view->show();
    fitHeight();
    show();
}

void QMConcreteTaskController::removeView(QWidget *view) {
    // The widget lives on until the event loop deletes it, so it leaves the layout now and no
    // longer counts in fitHeight.
    _scrollArea->widget()->layout()->removeWidget(view);
    view->hide();
    view->deleteLater();
    if (!_scrollArea->widget()->layout()->isEmpty())
        return fitHeight();
    // Forgets the window before its deferred deletion, so that a task that begins in between gets
    // a new one.
    if (shared == this)
        shared = nullptr;
    hide();
    deleteLater();
}

/// Makes the window high enough for all tasks, up to a limit above which they are scrolled.
void QMConcreteTaskController::fitHeight() {
    const QLayout &views = *_scrollArea->widget()->layout();
    int total = 0;
    int smallest = 200;
    for (int index = 0; index < views.count(); ++index) {
        const int height = views.itemAt(index)->sizeHint().height();
        total += height;
        smallest = std::min(smallest, height);
    }
    setMinimumSize(300, smallest);
    setMaximumSize(1000, total);
    // Three views of 80 pixels give a height of 240, which is also the maximum. Ten give a maximum
    // of 800 but a height of 540, unless the user has already made the window higher.
    resize(width(), total <= HighestWindow ? total : std::max(height(), HighestWindow));
}

// A sheet stays open here and goes when its view is removed. While its cancel button is disabled,
// the click has no effect, so a task that can't be cancelled keeps its sheet.
void QMConcreteTaskController::reject() {
    if (parentWidget())
        findChild<QToolButton *>("cancel")->click();
    else
        hide();
}

#include "moc_QMConcreteTaskController.cpp"
