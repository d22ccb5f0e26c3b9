#include "platform/events/OneOfMany.h"

#include "platform/events/Threads.h"

#include <gtest/gtest.h>
#include <latch>
#include <mutex>
#include <set>
#include <thread>

using namespace platform;

/// Returns on how many threads a loop runs if each of its calls takes a while.
static size_t threadsOfLoop() {
    std::mutex mutex;
    std::set<std::thread::id> threads;
    parallel(64, [&](int) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        const std::lock_guard lock(mutex);
        threads.insert(std::this_thread::get_id());
    });
    return threads.size();
}

TEST(OneOfMany, LeavesTheCoresToTheOthersAsLongAsTheyHaveJobs) {
    if (std::thread::hardware_concurrency() < 2)
        GTEST_SKIP();
    std::latch end(1);
    std::vector<Completion> others(std::thread::hardware_concurrency());
    for (const Completion &ended : others)
        async([&end, ended] {
            end.wait();
            ended.finish();
        });
    size_t plain = 0, marked = 0, inJob = 0;
    plain = threadsOfLoop();
    {
        const OneOfMany here;
        marked = threadsOfLoop();
        const Completion done;
        async([&, done] {
            inJob = threadsOfLoop();
            done.finish();
        });
        done.wait();
    }
    end.count_down();
    for (const Completion &ended : others)
        ended.wait();
    EXPECT_GT(plain, 1U);
    EXPECT_EQ(marked, 1U);
    EXPECT_EQ(inJob, 1U);
}
