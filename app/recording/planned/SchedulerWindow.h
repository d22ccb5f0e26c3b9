#pragma once

#include "platform/desktop/Commands.h"
#include "platform/events/Notifications.h"

#include <QTimer>
#include <QVariantMap>
#include <QWidget>
#include <functional>
#include <vector>

class QLabel;
class QListWidget;

/// The window in which the user plans recordings.
class SchedulerWindow : public QWidget, public platform::CommandTarget {
    Q_OBJECT
public:
    static void showScheduler(); ///< shows the only window of this kind
    SchedulerWindow();

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

private:
    void prepareList();
    void prepareButtons();
    void addSchedule();
    void editSchedule();
    void deleteSchedule();
    void startEditingSchedule(const QVariantMap &schedule, const QVariantMap &original);
    void whenChangeable(std::vector<QVariantMap> schedules, const std::function<void()> &change);
    std::vector<QVariantMap> selected() const;
    void followSchedules(const platform::Notice &) { fill(); }
    void fill();
    void showState();

    QListWidget *_list;
    QLabel *_nothing; ///< a text for an empty list
    QTimer _cleaning;
};
