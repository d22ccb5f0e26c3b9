/*
 * Passes counted data through a ring buffer, once with a writer and a reader on separate threads
 * and then in small steps whose results are known. The waiting calls end early when the ring is
 * closed; close() is also what ends the reader's loop, as readWaiting() returns zero once the ring
 * is empty and closed.
 */
#include "platform/audio/ByteRing.h"
#include "platform/audio/FrameRing.h"

#include <gtest/gtest.h>
#include <thread>

using namespace platform;

TEST(Ring, MovesEveryFrameInOrderBetweenThreads) {
    constexpr int64_t Length = 1'000'000;
    FrameRing ring(2, 1000);
    std::thread writer([&] {
        AudioBlock block(StreamDescription::native(48000, 2), 777);
        // Blocks of 777 and 601 frames and a ring of 1000 share no common rhythm, so the pieces
        // are split at changing places. The block is filled anew from the count that was really
        // written.
        for (int64_t at = 0; at < Length;) {
            const int64_t length = std::min(block.frames(), Length - at);
            for (int64_t i = 0; i < length; i++) {
                // Whole numbers below 2^24 are exact in a float, so a million frames can be
                // compared without tolerance.
                block.buffers().samples<float>(0)[i] = float(at + i);
                block.buffers().samples<float>(1)[i] = -float(at + i);
            }
            at += ring.writeWaiting(block.buffers(), length);
        }
        ring.close();
    });
    AudioBlock block(StreamDescription::native(48000, 2), 601);
    int64_t at = 0, wrong = 0;
    while (const int64_t length = ring.readWaiting(block.buffers(), block.frames())) {
        for (int64_t i = 0; i < length; i++, at++)
            wrong += block.buffers().samples<float>(0)[i] != float(at) ||
                     block.buffers().samples<float>(1)[i] != -float(at);
    }
    writer.join();
    EXPECT_EQ(at, Length);
    EXPECT_EQ(wrong, 0);
    EXPECT_TRUE(ring.atEnd());
}

TEST(Ring, NeverWaitsUnlessAsked) {
    ByteRing ring(4);
    EXPECT_EQ(ring.write("abcdef", 6), 4);
    char read[8] = {};
    EXPECT_EQ(ring.read(read, 3), 3);
    // One byte, "d", is still inside, so these two fit and the next read gets three although it
    // asks for five.
    EXPECT_EQ(ring.write("gh", 2), 2);
    EXPECT_EQ(ring.read(read + 3, 5), 3);
    EXPECT_STREQ(read, "abcdgh");
    EXPECT_EQ(ring.read(read, 1), 0);
}

TEST(Ring, ClosingFreesWhoWaitsAndKeepsWhatIsIn) {
    ByteRing ring(4);
    std::thread writer([&] { EXPECT_EQ(ring.writeWaiting("abcdef", 6), 4); });
    // No room left means that four bytes are in and two still wait. Closing now must make
    // writeWaiting() return 4.
    while (ring.room() > 0)
        std::this_thread::yield();
    ring.close();
    writer.join();
    EXPECT_EQ(ring.write("x", 1), 0);

    char read[8] = {};
    EXPECT_EQ(ring.readWaiting(read, 8), 4);
    EXPECT_STREQ(read, "abcd");
    EXPECT_TRUE(ring.atEnd());

    ring.reopen();
    EXPECT_EQ(ring.write("y", 1), 1);
}
