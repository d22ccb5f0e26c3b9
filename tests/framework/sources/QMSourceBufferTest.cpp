/*
 * Puts a buffer between a source and its reader, and checks that nothing is lost, mixed up or
 * hidden by it. With setWaitForData(true) a pull waits for sound that is not there yet, so the
 * tests that count frames to the end use it. Without it, a pull takes what is at hand. Other tests
 * jump, once after the end was reached and once while another thread is pulling.
 */
#include "framework/sources/QMSourceBuffer.h"

#include "tests/framework/sources/ListSource.h"
#include "tests/framework/sources/Pulling.h"

#include <gtest/gtest.h>
#include <thread>

TEST(QMSourceBuffer, DeliversAllThatItsSourceHas) {
    const auto source = counting(0, 100'000);
    QMSourceBuffer buffer(source, 5000);
    // The sound is 20 times as long as the buffer. The second run shows that a stopped buffer can
    // start from the beginning.
    for (int run = 0; run < 2; run++) {
        buffer.setWaitForData(true);
        buffer.start();
        const std::vector<float> samples = pullSamples(buffer);
        ASSERT_EQ(samples.size(), 100'000U);
        EXPECT_EQ(samples.back(), 99'999);
        EXPECT_FALSE(buffer.moreToCome());
        buffer.stop();
        EXPECT_EQ(source->started, 0);
    }
}

TEST(QMSourceBuffer, HasTheFirstFramesAtOnceAndNeverWaits) {
    const auto source = counting(0, 1000);
    source->live = true;
    QMSourceBuffer buffer(source, 40960);
    buffer.start();
    // Nothing waits here, so start() must have fetched these frames before it returned. The source
    // is live, so running dry is not the end.
    EXPECT_EQ(pullSamples(buffer).size(), 1000U);
    EXPECT_TRUE(buffer.moreToCome());
}

TEST(QMSourceBuffer, JumpsAlsoBehindTheEnd) {
    const auto source = counting(0, 50'000);
    QMSourceBuffer buffer(source, 4096);
    buffer.setWaitForData(true);
    buffer.start();
    pullSamples(buffer);
    buffer.jumpTo(49'000);
    EXPECT_EQ(buffer.currentPos(), 49'000);
    const std::vector<float> rest = pullSamples(buffer);
    // The source had already ended, and the jump must make it read again: 50'000 - 49'000 = 1000.
    ASSERT_EQ(rest.size(), 1000U);
    EXPECT_EQ(rest.front(), 49'000);
}

TEST(QMSourceBuffer, JumpsWhileItIsPulled) {
    QMSourceBuffer buffer(counting(0, 1'000'000), 4096);
    buffer.start();
    std::atomic<bool> done = false;
    std::thread reader([&] {
        const platform::AudioBlock block(buffer.format(), 100);
        while (!done) {
            int64_t frames = 100;
            buffer.retrieveData(block.buffers(), frames);
            const auto *samples = block.buffers().samples<const float>(0);
            // Two pulls may lie far apart, but the frames within one must be consecutive. The loop
            // therefore starts at 1 and compares no frame with the previous pull.
            for (int64_t i = 1; i < frames; i++)
                ASSERT_EQ(samples[i], samples[i - 1] + 1) << "from before the jump and from behind it";
        }
    });
    for (int i = 0; i < 200; i++)
        buffer.jumpTo(i * 4000);
    // The reader only leaves its loop because of this, so it has to come before join().
    done = true;
    reader.join();
}

TEST(QMSourceBuffer, TellsAFailureFromTheEnd) {
    const auto source = counting(0, 10'000);
    source->failure = platform::Error{"Test", 1, "The disk is gone"};
    QMSourceBuffer buffer(source, 4096);
    buffer.setWaitForData(true);
    buffer.start();
    // The buffer holds 4096 of 10'000 frames, so the failure is still ahead. Later it must show
    // only after all frames before it have been delivered.
    EXPECT_EQ(buffer.error(), std::nullopt);
    EXPECT_EQ(pullSamples(buffer).size(), 10'000U);
    EXPECT_EQ(buffer.error(), source->failure);
}
