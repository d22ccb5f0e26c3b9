#include "app/shell/QMVelmoraApplication.h"

#include "app/shell/OpenBehind.h"
#include "framework/dialogs/QMConcreteTaskController.h"
#include "framework/services/QMTaskController.h"
#include "platform/events/Threads.h"
#include "platform/system/UserDefaults.h"
#include "tests/app/shell/Note.h"
#include "tests/support/Desktop.h"
#include "tests/support/Hands.h"

#include <QCloseEvent>
#include <QMessageBox>
#include <QTimer>
#include <algorithm>
#include <gtest/gtest.h>

using platform::UserDefaults;

/// Runs the application until an alert appears. Closes it and returns its text.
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

TEST(QMVelmoraApplication, ShowsItsTasksAlsoAfterTheirWindowWasClosed) {
    const auto show = [] { return platform::perform({.command = "showActivity:"}); };
    EXPECT_EQ(show(), platform::CommandState::Disabled);
    const auto task = QMTaskController::taskWithName("Save");
    task->showAtOnce();
    QWidget *window = QMConcreteTaskController::sharedWindow();
    ASSERT_TRUE(window);
    EXPECT_TRUE(window->isVisible());
    window->close();
    EXPECT_FALSE(window->isVisible());
    EXPECT_EQ(show(), platform::CommandState::Enabled);
    EXPECT_TRUE(window->isVisible());
    task->stopTask();
    EXPECT_EQ(show(), platform::CommandState::Disabled);
}

/// Returns whether the application ends within so many milliseconds after the command to quit.
static bool quits(int patience) {
    bool stays = false;
    QTimer later;
    QObject::connect(&later, &QTimer::timeout, [&] {
        stays = true;
        QApplication::exit();
    });
    later.start(patience);
    QTimer::singleShot(0, qApp, [] { platform::perform({.command = "terminate:"}); });
    QApplication::exec();
    return !stays;
}

TEST(QMVelmoraApplication, AsksItsWindowsBeforeItQuits) {
    struct Document : QWidget {
        void closeEvent(QCloseEvent *event) override { event->setAccepted(saved); }
        bool saved = false;
    } document;
    document.show();
    EXPECT_FALSE(quits(200));
    document.saved = true;
    EXPECT_TRUE(quits(10'000));
}

TEST(QMVelmoraApplication, AsksItsDocumentsBeforeItQuits) {
    const auto note = Note::make();
    note->write("text");
    const auto quitsAfter = [](const QString &button, int patience) {
        platform::inMainAfter(0.01, [button] { answer(button); });
        return quits(patience);
    };
    EXPECT_FALSE(quitsAfter("Cancel", 200));
    EXPECT_TRUE(note->window());
    EXPECT_TRUE(quitsAfter("Don't Save", 10'000));
    EXPECT_FALSE(note->window());
}

TEST(QMVelmoraApplication, HasTheDesktopAskBeforeUnsavedDocumentsAreLostWithTheSession) {
    const Desktop desktop;
    const QTemporaryDir folder;
    const auto note = Note::make(), other = Note::make();
    other->write("text");
    note->write("text");
    note->write("more text");
    ASSERT_TRUE(desktop.heard(1));
    EXPECT_EQ(desktop.calls.last(), "Inhibit");
    EXPECT_EQ(desktop.arguments.last(),
              (QVariantList{"velmora-pro", 0u, "There are unsaved documents.", 1u}));
    other->close();
    note->save(folder.filePath("note.txt"), Document::SaveKind::SaveAs);
    ASSERT_TRUE(desktop.heard(2));
    EXPECT_EQ(desktop.calls.last(), "Uninhibit");
    EXPECT_FALSE(note->isEdited());
    note->close();
}

TEST(QMVelmoraApplication, BeginsWithAWindowWhateverItIsToldToOpen) {
    QMVelmoraApplication &application = QMVelmoraApplication::sharedInstance();
    Documents::shared().setMaker([] { Note::make(); });
    UserDefaults::standard().setValue("QMNoUntitledSound", 1);
    application.open({});
    EXPECT_TRUE(comesTrue([] { return platform::frontWindow(); }));
    EXPECT_FALSE(Documents::shared().current());
    const QPointer start = platform::frontWindow();
    click(start, "New");
    EXPECT_TRUE(comesTrue([] { return Documents::shared().current() != nullptr; }));
    Documents::shared().current()->close();
    ASSERT_TRUE(start) << "only a sound takes its place";
    start->close();
    UserDefaults::standard().setValue("QMNoUntitledSound", 0);
    application.open({});
    EXPECT_TRUE(comesTrue([] { return Documents::shared().current() != nullptr; }));
    Documents::shared().current()->close();
    Documents::shared().setMaker([] { ADD_FAILURE() << "the user already has a document"; });
    {
        const OpenBehind behind;
        Note::make();
    }
    ASSERT_FALSE(platform::frontWindow());
    application.open({});
    EXPECT_TRUE(comesTrue([] { return platform::frontWindow(); }));
    Documents::shared().current()->close();
    Documents::shared().setMaker({});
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
    scheduler.planned = 0;
    const platform::CommandItem plan{.command = "testPlan:", .tag = 1};
    QMVelmoraApplication::sharedInstance().delegate("testPlan:", &scheduler);
    EXPECT_EQ(platform::perform(plan), platform::CommandState::Enabled);
    EXPECT_EQ(platform::perform(plan), platform::CommandState::Disabled);
    EXPECT_EQ(scheduler.planned, 1);
}
