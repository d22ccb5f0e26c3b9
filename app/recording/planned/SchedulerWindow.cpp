#include "app/recording/planned/SchedulerWindow.h"

#include "app/recording/planned/PlannedRecording.h"
#include "app/recording/planned/QMEditScheduleController.h"
#include "app/recording/planned/QMRecordingScheduler.h"
#include "app/recording/planned/QMSchedulerCell.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/base/Text.h"
#include "platform/desktop/Appearance.h"
#include "platform/desktop/Forms.h"
#include "platform/desktop/WindowFrames.h"
#include "platform/system/UserDefaults.h"

#include <QLabel>
#include <QListWidget>
#include <QPointer>
#include <QPushButton>
#include <QShortcut>
#include <QVBoxLayout>
#include <algorithm>

using namespace std::chrono_literals;
using platform::UserDefaults;
using Schedules = std::vector<QVariantMap>;

static QMRecordingScheduler &scheduler() { return QMRecordingScheduler::sharedInstance(); }

void SchedulerWindow::showScheduler() {
    static QPointer<SchedulerWindow> window;
    if (!window) {
        window = new SchedulerWindow;
        window->setAttribute(Qt::WA_DeleteOnClose);
    }
    window->show();
    window->raise();
    window->activateWindow();
}

SchedulerWindow::SchedulerWindow() {
    platform::loadForm("RecordScheduler", this);
    setMinimumSize(360, 220);
    platform::rememberFrame(this, "RecordScheduler");
    const auto showIcon = [this, icon = platform::tintedIcon(":/icons/scheduler.svg")] {
        findChild<QLabel *>("calendarIcon")->setPixmap(icon.pixmap(QSize(48, 48), devicePixelRatio()));
    };
    connect(&platform::Appearance::shared(), &platform::Appearance::changed, this, showIcon);
    showIcon();
    prepareList();
    prepareButtons();
    UserDefaults::standard().observe(this, "QMSchedules", &SchedulerWindow::followSchedules);
    connect(&scheduler(), &QMRecordingScheduler::changed, _list->viewport(), qOverload<>(&QWidget::update));
    connect(&_cleaning, &QTimer::timeout, this, [this] {
        scheduler().cleanSchedules();
        _list->viewport()->update(); // a recording may be over by now
    });
    _cleaning.start(5s);
    scheduler().cleanSchedules();
    fill();
}

void SchedulerWindow::prepareList() {
    _list = findChild<QListWidget *>("schedules");
    _list->setItemDelegate(new QMSchedulerCell(_list));
    _nothing = new QLabel(tr("Nothing is planned yet."));
    _nothing->setForegroundRole(QPalette::PlaceholderText);
    auto *layout = new QVBoxLayout(_list->viewport());
    layout->addWidget(_nothing, 0, Qt::AlignCenter);
    connect(_list, &QListWidget::itemDoubleClicked, this, &SchedulerWindow::editSchedule);
    connect(_list, &QListWidget::itemSelectionChanged, this, &SchedulerWindow::showState);
}

void SchedulerWindow::prepareButtons() {
    const struct {
        const char *button, *command;
        Qt::Key key;
    } rows[] = {{"add", "addSchedule:", Qt::Key_Insert},
                {"edit", "editSchedule:", Qt::Key_Return},
                {"delete", "deleteSchedule:", Qt::Key_Delete}};
    for (const auto &[name, command, key] : rows) {
        const auto perform = [this, command = command] { platform::perform({.command = command}, this); };
        connect(findChild<QPushButton *>(name), &QPushButton::clicked, this, perform);
        auto *shortcut = new QShortcut(key, _list);
        shortcut->setContext(Qt::WidgetShortcut); // otherwise Return wouldn't press a focused button
        connect(shortcut, &QShortcut::activated, this, perform);
    }
}

const platform::CommandTable &SchedulerWindow::commands() const {
    static const auto table = platform::CommandTable()
                                  .add("addSchedule:", &SchedulerWindow::addSchedule)
                                  .add("editSchedule:", &SchedulerWindow::editSchedule)
                                  .add("deleteSchedule:", &SchedulerWindow::deleteSchedule)
                                  .add("clear:", &SchedulerWindow::deleteSchedule);
    return table;
}

bool SchedulerWindow::validate(platform::CommandItem &item) {
    const auto count = _list->selectedItems().size();
    return item.command == "addSchedule:" || (item.command == "editSchedule:" ? count == 1 : count > 0);
}

// --- The list

static QVariantMap scheduleOf(const QListWidgetItem *item) {
    return item->data(QMSchedulerCell::Role).toMap();
}

Schedules SchedulerWindow::selected() const {
    Schedules schedules;
    for (const QListWidgetItem *item : _list->selectedItems())
        schedules.push_back(scheduleOf(item));
    return schedules;
}

/// Fills the list, and keeps the selection.
void SchedulerWindow::fill() {
    Schedules chosen = selected();
    _list->clear();
    for (const QVariantMap &schedule : scheduler().schedule()) {
        auto *item = new QListWidgetItem(_list);
        item->setData(QMSchedulerCell::Role, schedule);
        const QString title = QMSchedulerCell::title(schedule), details = QMSchedulerCell::details(schedule);
        item->setData(QMSchedulerCell::Details, details);
        item->setData(Qt::AccessibleTextRole,
                      QStringList{title, QMSchedulerCell::comment(schedule), details}.join(", "));
        item->setToolTip(platform::asToolTip(title + '\n' + details));
        if (const auto same = std::ranges::find(chosen, schedule); same != chosen.end()) {
            item->setSelected(true);
            chosen.erase(same);
        }
    }
    _nothing->setVisible(_list->count() == 0);
    showState();
}

void SchedulerWindow::showState() {
    const auto count = _list->selectedItems().size();
    findChild<QPushButton *>("edit")->setEnabled(count == 1);
    findChild<QPushButton *>("delete")->setEnabled(count > 0);
}

// --- Changing it

/// Removes one schedule, even if several are equal.
static void remove(Schedules &schedules, const QVariantMap &schedule) {
    if (const auto found = std::ranges::find(schedules, schedule); found != schedules.end())
        schedules.erase(found);
}

/// Calls `change` when these schedules may be changed. Running recordings have to end first, if the user
/// agrees.
void SchedulerWindow::whenChangeable(Schedules schedules, const std::function<void()> &change) {
    while (!schedules.empty() && !scheduler().scheduleIsRecording(schedules.back()))
        schedules.pop_back();
    if (schedules.empty())
        return change();
    const auto answered = [this, schedules, change](QMErrorPresenter::Answer answer) {
        if (answer == QMErrorPresenter::First)
            return;
        if (PlannedRecording *recording = scheduler().scheduleIsRecording(schedules.back()))
            recording->stop();
        whenChangeable(Schedules(schedules.begin(), schedules.end() - 1), change);
    };
    QMErrorPresenter::showInfo(
        {.message = tr("This recording is running"),
         .description = tr("It must end before you can change it. What has been recorded is saved."),
         .buttons = {tr("Keep Recording"), tr("Stop Recording")},
         .escape = QMErrorPresenter::First},
        this, answered);
}

void SchedulerWindow::addSchedule() { startEditingSchedule(scheduler().newSchedule(), {}); }

void SchedulerWindow::editSchedule() {
    const Schedules schedules = selected();
    if (!schedules.empty())
        whenChangeable({schedules.back()},
                       [this, schedule = schedules.back()] { startEditingSchedule(schedule, schedule); });
}

void SchedulerWindow::startEditingSchedule(const QVariantMap &schedule, const QVariantMap &original) {
    auto *editor = new QMEditScheduleController(schedule);
    editor->runModalWithParent(this, [editor, original](QMGenericModalController::Answer answer) {
        if (answer != QMGenericModalController::OK)
            return;
        Schedules schedules = scheduler().schedule();
        remove(schedules, original);
        schedules.push_back(editor->schedule());
        scheduler().setSchedule(schedules);
        UserDefaults::standard().setValue("QMDefaultSchedule3", editor->schedule());
    });
}

void SchedulerWindow::deleteSchedule() {
    whenChangeable(selected(), [deleted = selected()] {
        Schedules schedules = scheduler().schedule();
        for (const QVariantMap &schedule : deleted)
            remove(schedules, schedule);
        scheduler().setSchedule(schedules);
    });
}

#include "moc_SchedulerWindow.cpp"
