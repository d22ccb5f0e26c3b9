#include "framework/dialogs/QMConcreteTaskController.h"

#include "framework/services/QMTaskController.h"
#include "framework/services/QMTaskView.h"
#include "platform/events/Threads.h"
#include "tests/support/Hands.h"

#include <QLabel>
#include <QPointer>
#include <QProgressBar>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

struct QMConcreteTaskControllerTest : testing::Test {
    QMConcreteTaskControllerTest() { QMTaskController::setViewMaker(&QMConcreteTaskController::viewForTask); }
    ~QMConcreteTaskControllerTest() override { QMTaskController::setViewMaker({}); }

    static QWidgetList windows() {
        QWidgetList windows = QApplication::topLevelWidgets();
        windows.removeIf([](QWidget *window) {
            return !window->isVisible() || !dynamic_cast<QMConcreteTaskController *>(window);
        });
        return windows;
    }

    static std::shared_ptr<QMTaskController> shownTask(const QString &name, QWidget *window = nullptr) {
        auto task = std::make_shared<QMTaskController>(window);
        task->startTaskWithName(name);
        task->startIndeterminate();
        QCoreApplication::processEvents();
        return task;
    }
};

TEST_F(QMConcreteTaskControllerTest, PauseAndCancelReachTheWorker) {
    std::atomic<int> blocks = 0;
    std::atomic<bool> ended = false;
    platform::async([&] {
        const auto task = QMTaskController::taskWithName("Reverse");
        for (int block = 0; !task->progressTask(block / 1000.0); ++block) {
            ++blocks;
            std::this_thread::sleep_for(10ms);
        }
        task->stopTask();
        ended = true;
    });
    EXPECT_TRUE(windows().isEmpty());
    ASSERT_TRUE(comesTrue([] { return windows().size() == 1; }));
    QWidget *window = windows().first();
    EXPECT_EQ(window->findChild<QLabel *>("name")->text(), "Reverse");
    EXPECT_TRUE(comesTrue([&] { return window->findChild<QProgressBar *>()->value() > 0; }));

    click(window, "Pause");
    QTest::qWait(50); // the worker finishes its block first
    const int before = blocks;
    QTest::qWait(100);
    EXPECT_EQ(blocks, before);
    click(window, "Resume");
    EXPECT_TRUE(comesTrue([&] { return blocks > before; }));

    click(window, "Cancel");
    EXPECT_TRUE(comesTrue([&] { return ended && windows().isEmpty(); }));
}

TEST_F(QMConcreteTaskControllerTest, TasksStandBelowEachOtherInOneWindow) {
    const auto first = shownTask("Save");
    ASSERT_EQ(windows().size(), 1);
    QWidget *window = windows().first();
    const int height = window->height();
    std::vector<std::shared_ptr<QMTaskController>> others;
    for (int task = 0; task < 2; ++task)
        others.push_back(shownTask("Normalize"));
    EXPECT_EQ(windows(), QWidgetList{window});
    EXPECT_EQ(window->height(), 3 * height);
    for (int task = 0; task < 10; ++task)
        others.push_back(shownTask("Echo"));
    EXPECT_EQ(window->height(), 540);

    first->stopTask();
    EXPECT_FALSE(window->findChild<QLabel *>("name")->isVisible());
    window->setGeometry(70, 80, 500, 540);
    for (const auto &task : others)
        task->stopTask();
    EXPECT_TRUE(windows().isEmpty());

    // The old window is still being closed.
    const auto next = shownTask("Reverse");
    ASSERT_EQ(windows().size(), 1);
    EXPECT_EQ(windows().first()->geometry(), QRect(70, 80, 500, height));
    next->stopTask();
}

TEST_F(QMConcreteTaskControllerTest, ATaskMayShowAWidgetOfItsOwn) {
    struct Recording : QMTaskController {
        std::unique_ptr<QMTaskView> makeView() override {
            return QMConcreteTaskController::viewWithWidget(shared_from_this(), level = new QProgressBar);
        }
        QPointer<QProgressBar> level;
    };
    const auto task = std::make_shared<Recording>();
    task->startTaskWithName("Record");
    task->showAtOnce();
    ASSERT_TRUE(task->level);
    EXPECT_TRUE(task->level->isVisible());
    EXPECT_EQ(QWidgetList{task->level->window()}, windows());
    task->stopTask();
    EXPECT_TRUE(windows().isEmpty());
}

TEST_F(QMConcreteTaskControllerTest, ClosingTheWindowLeavesTheTasksAlone) {
    const auto task = shownTask("Save");
    windows().first()->close();
    EXPECT_TRUE(windows().isEmpty());
    EXPECT_FALSE(task->cancelled());
    const auto next = shownTask("Reverse");
    ASSERT_EQ(windows().size(), 1);
    EXPECT_EQ(windows().first()->findChildren<QProgressBar *>().size(), 2);
    task->stopTask();
    next->stopTask();
}

TEST_F(QMConcreteTaskControllerTest, ATaskWithAWindowStandsOnThatAsASheet) {
    QWidget document;
    document.resize(400, 300);
    document.show();
    const auto task = shownTask("Save", &document);
    ASSERT_EQ(windows().size(), 1);
    EXPECT_EQ(dialogInFront(), windows().first());
    EXPECT_EQ(dialogInFront()->parentWidget(), &document);
    task->setCanCancel(false);
    QTest::keyClick(dialogInFront(), Qt::Key_Escape);
    EXPECT_FALSE(task->cancelled());
    task->setCanCancel(true);
    QTest::keyClick(dialogInFront(), Qt::Key_Escape);
    EXPECT_TRUE(task->cancelled());
    EXPECT_TRUE(dialogInFront()) << "until the worker has ended";
    task->stopTask();
    EXPECT_FALSE(dialogInFront());
}

TEST_F(QMConcreteTaskControllerTest, AWindowStaysUsableWhileTasksAreShownInIt) {
    QWidget document;
    document.resize(600, 400);
    activate(document);
    std::vector<std::shared_ptr<QMTaskController>> tasks;
    for (const char *name : {"Reverse", "Echo"}) {
        tasks.push_back(std::make_shared<QMTaskController>());
        tasks.back()->startTaskWithName(name);
        tasks.back()->showIn(&document);
        tasks.back()->startIndeterminate();
    }
    QCoreApplication::processEvents();
    EXPECT_TRUE(windows().isEmpty());
    EXPECT_FALSE(dialogInFront());
    EXPECT_EQ(document.findChildren<QProgressBar *>().size(), 2);
    click(&document, "Cancel");
    EXPECT_TRUE(tasks[0]->cancelled());
    for (const auto &task : tasks)
        task->stopTask();
    QCoreApplication::processEvents();
    for (const auto *progress : document.findChildren<QProgressBar *>())
        EXPECT_FALSE(progress->isVisible());
}

TEST_F(QMConcreteTaskControllerTest, ATaskOutlivesItsWindow) {
    auto document = std::make_unique<QWidget>();
    const auto task = shownTask("Save", document.get());
    document.reset();
    task->setTaskName("Write samples");
    task->stopTask();
    EXPECT_TRUE(windows().isEmpty());
}

} // namespace
