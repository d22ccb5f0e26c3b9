/*
 * Holds a lock from several threads, once to show that a reader may enter again while a writer
 * waits, and once to show that writers shut readers out.
 */
#include "framework/services/QMRWLock.h"

#include "platform/events/Threads.h"

#include <gtest/gtest.h>
#include <thread>
#include <vector>

TEST(QMRWLock, AReaderMayReadAgainWhileAWriterWaits) {
    QMRWLock lock;
    bool written = false;
    lock.readAccess();
    std::thread writer([&] {
        const QMRWLock::Writing writing(lock);
        written = true;
    });
    // Gives the writer time to reach the lock, so that the second reading really meets a waiting
    // writer.
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    {
        const QMRWLock::Reading inside(lock);
        // The count covers the reading taken by readAccess() and the one inside.
        EXPECT_EQ(platform::heldLocks(), 2);
    }
    EXPECT_FALSE(written);
    lock.releaseReadAccess();
    writer.join();
    EXPECT_TRUE(written);
    EXPECT_EQ(platform::heldLocks(), 0);
}

TEST(QMRWLock, ReadersNeverSeeAHalfWrittenState) {
    QMRWLock lock;
    int first = 0, second = 0;
    std::vector<std::thread> threads;
    for (int writer = 0; writer < 3; ++writer)
        threads.emplace_back([&] {
            for (int turn = 0; turn < 2000; ++turn) {
                const QMRWLock::Writing writing(lock);
                ++first;
                // Invites other threads in while first is one ahead of second, the state no reader
                // may see.
                std::this_thread::yield();
                ++second;
            }
        });
    for (int reader = 0; reader < 3; ++reader)
        threads.emplace_back([&] {
            for (int turn = 0; turn < 2000; ++turn) {
                const QMRWLock::Reading reading(lock);
                ASSERT_EQ(first, second);
            }
        });
    for (std::thread &thread : threads)
        thread.join();
    EXPECT_EQ(first, 6000);
}
