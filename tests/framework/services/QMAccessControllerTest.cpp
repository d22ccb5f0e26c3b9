/*
 * Checks how QMAccessController hands one access from task to task. A Worker asks for it in the
 * background, holds it until told to end or cancelled, and notes in its flags how far it got. The
 * tests wait for these flags before the next step, which makes the order of the line predictable.
 * The main thread is the special case: it is refused instead of waiting.
 */
#include "framework/services/QMAccessController.h"

#include "framework/services/QMTaskController.h"
#include "platform/events/Threads.h"
#include "tests/support/ComesTrue.h"

#include <atomic>
#include <gmock/gmock.h>

using platform::async;
using platform::Completion;
using testing::ElementsAre;

namespace {

/// A task in the background that keeps the access until a test lets it end or cancels it.
struct Worker {
    Worker(QMAccessController &controller, const QString &name, std::vector<QString> &order) {
        task->setTaskName(name);
        async([this, &controller, name, &order] {
            if (controller.accessWithTask(task)) {
                // Done while holding the access, so two workers never write to the shared list at
                // once.
                order.push_back(name);
                working = true;
                while (!mayEnd && !task->cancelled())
                    std::this_thread::sleep_for(std::chrono::milliseconds(1));
                working = false;
                controller.releaseAccess();
            } else {
                refused = true;
            }
            // Comes last because the destructor waits for it, and after that the members used here
            // are gone.
            ended.finish();
        });
    }
    ~Worker() {
        mayEnd = true;
        ended.wait();
    }

    // The controller shows the waiting in the task's name and puts the old name back when its turn
    // comes.
    bool waits() const { return task->taskName() == "Wait for previous tasks to finish..."; }

    const std::shared_ptr<QMTaskController> task = QMTaskController::taskWithName("Edit");
    std::atomic<bool> working = false, mayEnd = false, refused = false;
    const Completion ended;
};

} // namespace

TEST(QMAccessController, TasksWaitInLineAndSaySo) {
    QMAccessController controller;
    std::vector<QString> order;
    Worker first(controller, "first", order);
    ASSERT_TRUE(comesTrue([&] { return first.working.load(); }));
    // Each worker starts only after the one before is seen waiting, which fixes their places in
    // the line.
    Worker second(controller, "second", order);
    ASSERT_TRUE(comesTrue([&] { return second.waits(); }));
    Worker third(controller, "third", order);
    ASSERT_TRUE(comesTrue([&] { return third.waits(); }));
    Worker fourth(controller, "fourth", order);
    ASSERT_TRUE(comesTrue([&] { return fourth.waits(); }));

    second.task->cancel();
    ASSERT_TRUE(comesTrue([&] { return second.refused.load(); }));
    EXPECT_TRUE(first.working);

    // All may end at the same time, so the order in the list comes from the line alone. The fourth
    // is the last in it, so waiting for its end is enough.
    first.mayEnd = third.mayEnd = fourth.mayEnd = true;
    fourth.ended.wait();
    EXPECT_THAT(order, ElementsAre("first", "third", "fourth"));
    EXPECT_EQ(third.task->taskName(), "third");
}

TEST(QMAccessController, TheMainThreadNeverWaits) {
    QMAccessController controller;
    std::vector<QString> order;
    {
        Worker worker(controller, "worker", order);
        ASSERT_TRUE(comesTrue([&] { return worker.working.load(); }));
        EXPECT_TRUE(controller.beingAccessed());
        // The worker keeps the access until the block ends, so a call that waited here would hang
        // the test. Refusal has to come with a long limit, without a task and with one.
        EXPECT_FALSE(controller.access(3600));
        EXPECT_FALSE(controller.accessWithTask(nullptr));
        EXPECT_FALSE(controller.accessWithTask(QMTaskController::taskWithName("Paste")));
    }
    ASSERT_TRUE(controller.access(0));
    EXPECT_FALSE(controller.beingAccessed()) << "by another thread";
    controller.releaseAccess();

    const auto next = QMTaskController::taskWithName("Paste");
    // Takes a place in the line before the task runs. The access counts as taken from here until
    // the task has had its turn and released it.
    controller.joinLine(next);
    EXPECT_TRUE(controller.beingAccessed()) << "any moment now";
    async([&] {
        ASSERT_TRUE(controller.accessWithTask(next));
        controller.releaseAccess();
    });
    EXPECT_TRUE(comesTrue([&] { return !controller.beingAccessed(); }));
}

TEST(QMAccessController, CancellingWaitsForAHolderWithNestedAccessThatNeedsTheMainThread) {
    QMAccessController controller;
    const auto task = QMTaskController::taskWithName("Edit");
    std::atomic<bool> inside = false, ended = false;
    async([&] {
        ASSERT_TRUE(controller.accessWithTask(task));
        {
            ASSERT_TRUE(controller.accessWithTask(task));
            // Releases the inner access at the end of the block. The outer one must outlast it,
            // which the check in the main thread below confirms.
            const auto release = controller.autoreleaseAccess();
        }
        inside = true;
        while (!task->cancelled())
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        // By now the main thread is inside cancelAllTasks, which therefore has to let this call
        // run while it waits for the holder.
        platform::inMain([&] { EXPECT_TRUE(controller.beingAccessed()); });
        ended = true;
        controller.releaseAccess();
    });
    ASSERT_TRUE(comesTrue([&] { return inside.load(); }));
    controller.cancelAllTasks();
    // Checked without waiting, as cancelAllTasks may return only after the holder has finished.
    EXPECT_TRUE(ended);
    EXPECT_FALSE(controller.beingAccessed());
}
