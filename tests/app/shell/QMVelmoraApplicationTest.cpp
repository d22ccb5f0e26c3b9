#include "app/shell/QMVelmoraApplication.h"

#include "framework/services/QMTaskController.h"
#include "platform/events/Threads.h"

#include <QCloseEvent>
#include <QMessageBox>
#include <QTimer>
#include <algorithm>
#include <gtest/gtest.h>

/// Runs the application until it shows an alert, and answers what it says.
static QString shownAlert() {
    QString shown;
    QTimer looking;
    QObject::connect(&looking, &QTimer::timeout, [&] {
        auto *alert = qobject_cast<QMessageBox *>(QApplication::activeModalWidget());
        if (!alert)
            return;
        shown = alert->informativeText();
        EXPECT_EQ(alert->textFormat(), Qt::PlainText);
        alert->close();
        QApplication::exit();
    });
    looking.start(1);
    QApplication::exec();
    return shown;
}

TEST(QMVelmoraApplication, GoesOnAfterAnExceptionAndShowsIt) {
    QTimer::singleShot(0, qApp, [] { throw std::runtime_error("The disk has <b>gone</b>"); });
    EXPECT_EQ(shownAlert(), "The disk has <b>gone</b>");
    platform::async([] { throw std::runtime_error("The disk is full"); });
    EXPECT_EQ(shownAlert(), "The disk is full");
}

TEST(QMVelmoraApplication, ShowsItsTasks) {
    const auto task = QMTaskController::taskWithName("Save");
    task->startIndeterminate();
    const QWidgetList windows = QApplication::topLevelWidgets();
    EXPECT_TRUE(std::ranges::any_of(windows, &QWidget::isVisible));
    task->stopTask();
}

TEST(QMVelmoraApplication, AsksItsWindowsBeforeItQuits) {
    struct Document : QWidget {
        void closeEvent(QCloseEvent *event) override { event->setAccepted(saved); }
        bool saved = false;
    } document;
    document.show();
    const auto quits = [] {
        bool stays = false;
        QTimer later;
        QObject::connect(&later, &QTimer::timeout, [&] {
            stays = true;
            QApplication::exit();
        });
        later.start(50);
        QTimer::singleShot(0, qApp, [] { platform::perform({.command = "terminate:"}); });
        QApplication::exec();
        return !stays;
    };
    EXPECT_FALSE(quits());
    document.saved = true;
    EXPECT_TRUE(quits());
}

TEST(QMVelmoraApplication, HasFeaturesDoTheirCommands) {
    struct Scheduler : platform::CommandTarget {
        const platform::CommandTable &commands() const override {
            static const auto table = platform::CommandTable().add("testPlan:", &Scheduler::plan);
            return table;
        }
        bool validate(platform::CommandItem &) override { return planned < 1; }
        void plan(const platform::CommandItem &item) { planned += item.tag; }
        int planned = 0;
    };
    static Scheduler scheduler;
    const platform::CommandItem plan{.command = "testPlan:", .tag = 1};
    EXPECT_EQ(platform::perform(plan), platform::CommandState::Unknown);
    QMVelmoraApplication::sharedInstance().delegate("testPlan:", &scheduler);
    EXPECT_EQ(platform::perform(plan), platform::CommandState::Enabled);
    EXPECT_EQ(platform::perform(plan), platform::CommandState::Disabled);
    EXPECT_EQ(scheduler.planned, 1);
}
