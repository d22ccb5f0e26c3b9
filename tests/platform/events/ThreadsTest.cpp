#include "platform/events/Threads.h"

#include "platform/base/Result.h"
#include "tests/support/ComesTrue.h"

#include <QEventLoop>
#include <atomic>
#include <gmock/gmock.h>
#include <numeric>
#include <thread>

using namespace platform;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

static_assert(std::is_constructible_v<Job, void (*)()>);
static_assert(!std::is_constructible_v<Job, Result<> (*)()>, "a Result would be swallowed");

/// Runs the event loop until another thread calls `quit`.
static void runLoopUntil(const std::function<void(const std::function<void()> &quit)> &start) {
    QEventLoop loop;
    start([&loop] { loop.quit(); });
    loop.exec();
}

TEST(InMain, ReturnsAndThrowsToTheWorker) {
    bool there = false;
    int value = 0;
    std::string thrown;
    runLoopUntil([&](const auto &quit) {
        async([&, quit] {
            inMain([&] { there = onMainThread(); });
            value = inMain([] { return 7; });
            try {
                inMain([]() -> int { throw std::runtime_error("full"); });
            } catch (const std::runtime_error &error) {
                thrown = error.what();
            }
            inMainAsync(quit);
        });
    });
    EXPECT_TRUE(there);
    EXPECT_EQ(value, 7);
    EXPECT_EQ(thrown, "full");
}

TEST(InMain, IsServedWhileTheMainThreadWaitsForTheWorker) {
    const Completion done;
    std::vector<int> calls;
    async([&, done] {
        inMainAsync([&] { calls.push_back(1); });
        inMain([&] { calls.push_back(2); });
        // The call itself waits for a worker that needs the main thread.
        inMain([&] {
            const Completion inner;
            async([&, inner] {
                inMain([&] { calls.push_back(3); });
                inner.finish();
            });
            inner.wait();
        });
        done.finish();
    });
    done.wait();
    EXPECT_THAT(calls, ElementsAre(1, 2, 3));
}

TEST(InMain, RefusesALockThatTheMainThreadMayWant) {
#ifdef QT_NO_DEBUG
    GTEST_SKIP() << "asserts in debug builds only";
#endif
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    const auto callWithLock = [] {
        std::thread([] {
            ++heldLocks();
            inMain([] {});
        }).join();
    };
    EXPECT_DEATH(callWithLock(), "inMain");
}

TEST(InMain, KeepsTheOrderBehindACallThatOpensADialog) {
    std::vector<int> calls;
    QEventLoop dialog;
    runLoopUntil([&](const auto &quit) {
        async([&, quit] {
            inMainAsync([&] {
                calls.push_back(1);
                dialog.exec();
                calls.push_back(5);
            });
            inMainAsync([&] { calls.push_back(2); });
            inMainAfter(0, [&] { calls.push_back(3); });
            inMain([&] { calls.push_back(4); });
            inMainAsync([&] { dialog.quit(); });
            inMainAfter(0.01, quit);
        });
    });
    EXPECT_THAT(calls, ElementsAre(1, 2, 3, 4, 5));
}

TEST(InMain, CallsOfTheMainThreadItself) {
    std::vector<int> calls;
    inMainAfter(0, [&] { calls.push_back(3); });
    inMainAsync([&] { calls.push_back(1); });
    inMain([&] { calls.push_back(2); });
    EXPECT_THAT(calls, ElementsAre(1, 2)) << "what comes after 0 seconds comes later";
    runLoopUntil([](const auto &quit) { inMainAfter(0, quit); });
    EXPECT_THAT(calls, ElementsAre(1, 2, 3));
}

TEST(Async, AThousandJobsWaitForEachOther) {
    std::vector<Completion> done(1001);
    for (size_t job = 0; job < 1000; ++job)
        async([&done, job] {
            done[job + 1].wait();
            done[job].finish();
        });
    async([&done] { done.back().finish(); });
    done.front().wait();
    EXPECT_TRUE(finishBackground(60));
}

TEST(Async, ExceptionsOfUnattendedJobsReachTheHandler) {
    QStringList reasons;
    setExceptionHandler([&](const QString &reason) {
        EXPECT_TRUE(onMainThread());
        reasons << reason;
    });
    async([] { throw std::runtime_error("job"); });
    EXPECT_TRUE(finishBackground(60));
    SerialQueue queue;
    queue.async([] { throw std::runtime_error("queued job"); });
    inMainAsync([] { throw std::runtime_error("at once"); });
    inMainAfter(0, [] { throw std::runtime_error("soon"); });
    inMainAfter(0.001, [] { throw 1; });
    EXPECT_TRUE(comesTrue([&] { return reasons.size() == 5; }));
    setExceptionHandler({});
    EXPECT_THAT(reasons, UnorderedElementsAre("job", "queued job", "at once", "soon", "Unknown reason"));
}

TEST(Parallel, CallsEachIndexOnceAndServesTheMainThread) {
    std::vector<std::atomic<int>> calls(500);
    int served = 0;
    parallel(500, [&](int index) {
        ++calls[index];
        if (index % 50 == 0)
            inMain([&] { ++served; });
    });
    for (const std::atomic<int> &count : calls)
        ASSERT_EQ(count, 1);
    EXPECT_EQ(served, 10);
    parallel(0, [](int) { FAIL(); });
}

/// During a paint event, a call that opened a window would paint in the middle of it.
TEST(Parallel, ServesNobodyWhereItMustNotBeDisturbed) {
    bool served = false;
    const Completion asked;
    async([&served, asked] {
        inMainAsync([&served] { served = true; });
        asked.finish();
    });
    parallelUndisturbed(50, [asked](int) { asked.waitUndisturbed(); });
    EXPECT_FALSE(served);
    const Completion done;
    async([done] {
        inMain([] {}); // runs after the call that was posted before
        done.finish();
    });
    done.wait();
    EXPECT_TRUE(served);
}

TEST(Parallel, ThrowsTheFirstExceptionWhenAllCallsAreDone) {
    std::atomic<int> running = 0;
    const auto fail = [&](int) {
        ++running;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        --running;
        throw std::runtime_error("full");
    };
    EXPECT_THROW(parallel(100, fail), std::runtime_error);
    EXPECT_EQ(running, 0);
}

TEST(SerialQueue, KeepsTheOrderAlsoWhenItIsGone) {
    std::vector<int> calls;
    const Completion begin, done;
    {
        SerialQueue queue;
        queue.async([begin] { begin.wait(); });
        for (int call = 0; call < 100; ++call)
            queue.async([&calls, call] { calls.push_back(call); });
        queue.async([done] { done.finish(); });
    }
    begin.finish();
    done.wait();
    std::vector<int> expected(100);
    std::iota(expected.begin(), expected.end(), 0);
    EXPECT_EQ(calls, expected);
}

TEST(FinishBackground, ServesWhatRunsAndDropsWhatWaits) {
    SerialQueue queue;
    std::atomic<bool> dropped = true;
    bool ending = false, saved = false;
    const Completion begun;
    queue.async([&, begun] {
        begun.finish();
        while (!inMain([&] { return ending; })) {}
        // Jobs that a running job still needs are run.
        const Completion part;
        async([part] { part.finish(); });
        part.wait();
        inMain([&] { saved = true; });
    });
    queue.async([&] { dropped = false; });
    begun.wait();
    ending = true;
    EXPECT_TRUE(finishBackground(60));
    EXPECT_TRUE(saved);
    EXPECT_TRUE(dropped);
}

TEST(FinishBackground, GivesUpAJobThatNeverEnds) {
    std::atomic<bool> stop = false;
    async([&] {
        while (!stop)
            inMain([] {});
    });
    const auto begin = std::chrono::steady_clock::now();
    EXPECT_FALSE(finishBackground(0.1));
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(5));
    stop = true;
    EXPECT_TRUE(finishBackground(60));
}
