/*
 * Shares one task among four slaves and checks that their progress adds up in the master. One
 * slave is driven by hand and three by parallel workers, each of which splits its share again into
 * two steps. Cancelling a slave reaches the task itself.
 */
#include "framework/services/QMTaskMultiSplitter.h"

#include "framework/services/QMTaskController.h"
#include "framework/services/QMTaskSplitter.h"
#include "framework/services/QMTaskView.h"
#include "platform/events/Threads.h"

#include <gtest/gtest.h>

namespace {

/// Keeps the progress that is reported to it.
class Master : public QMTaskPart {
public:
    using QMTaskPart::QMTaskPart;
    bool progressTask(double fraction) override {
        // Workers report at the same time, and a smaller sum may arrive after a larger one, so the
        // highest is kept.
        const std::lock_guard lock(_mutex);
        highest = std::max(highest, fraction);
        return cancelled();
    }
    double highest = 0;

private:
    std::mutex _mutex;
};

} // namespace

TEST(QMTaskMultiSplitter, AddsUpWhatWorkersDoSideBySide) {
    const auto task = QMTaskController::taskWithName("Batch");
    Master master(*task);
    QMTaskMultiSplitter splitter(master, 4);
    QMProcessing *first = splitter.retrieveNextSlave();
    first->progressTask(0.5);
    // Half of one share in four: 0.5 / 4.
    EXPECT_EQ(master.highest, 0.125);
    platform::parallel(3, [&](int) {
        QMTaskSplitter steps(*splitter.retrieveNextSlave(), 2);
        for (int step = 0; step < 2; ++step, steps.startNextTask())
            for (int block = 0; block <= 1000; ++block)
                steps.progressTask(block / 1000.0);
    });
    // The first slave still stands at 0.125, and three finished shares add 0.75.
    EXPECT_NEAR(master.highest, 0.875, 1e-9);
    EXPECT_FALSE(splitter.retrieveNextSlave());

    EXPECT_FALSE(first->progressTask(1));
    first->cancel();
    EXPECT_TRUE(first->progressTask(1));
    EXPECT_TRUE(task->cancelled());
    task->stopTask();
}
