/*
 * Pulls small, known sounds through the sources that make, join or pass on audio, and compares the
 * samples, positions and errors that come out with worked values. Many inputs are lists of counted
 * numbers, so a lost, doubled or misplaced frame shows in the result. The inputs also count how
 * often they are started, which tells whether each start() was matched by a stop(). Several cases
 * ask for blocks that don't match the data at hand, since that is where frames could get lost.
 */
#include "framework/sources/QMAudioSource.h"

#include "framework/services/QMProcessing.h"
#include "framework/sources/QMBytesPushThroughSource.h"
#include "framework/sources/QMConcatenateSources.h"
#include "framework/sources/QMPushThroughSource.h"
#include "framework/sources/QMSilenceGenerator.h"
#include "framework/sources/QMSoundGenerator.h"
#include "framework/sources/QMSoundMerger.h"
#include "platform/system/UserDefaults.h"
#include "tests/framework/sources/ListSource.h"
#include "tests/framework/sources/Pulling.h"
#include "tests/support/Samples.h"

#include <gmock/gmock.h>
#include <numeric>

using platform::AudioBlock;
using platform::AudioBuffers;
using platform::StreamDescription;
using testing::ElementsAre;

static const platform::Error Failure = {"Test", 1, "The disk is gone"};

static std::shared_ptr<ListSource> listOf(std::initializer_list<float> samples) {
    return std::make_shared<ListSource>(samples);
}

namespace {

/// A task that counts as cancelled as soon as its progress reaches a fraction.
class Task : public QMProcessing {
public:
    // A fraction stays below the default of 2, so such a task runs to its end, while 0.5 stops it
    // halfway.
    explicit Task(double end = 2) : _end(end) {}
    bool progressTask(double fraction) override { return fraction >= _end; }
    bool cancelled() const override { return false; }
    void cancel() override {}
    void togglePause() override {}
    bool paused() const override { return false; }
    // Starts add one and stops take one away, so 0 at the end means that they were balanced.
    void startIndeterminate() override { indeterminate++; }
    void stopIndeterminate() override { indeterminate--; }
    bool canCancel() const override { return true; }
    void setCanCancel(bool) override {}
    void setCanPause(bool) override {}
    QString taskName() const override { return {}; }
    void setTaskName(const QString &) override {}

    int indeterminate = 0;

private:
    const double _end;
};

} // namespace

TEST(QMAudioSource, TellsHowPullingEverythingEnded) {
    ListSource source(std::vector<float>(200'000));
    Task task;
    EXPECT_TRUE(source.pullToExhaustion(task));
    EXPECT_EQ(source.currentPos(), 200'000);

    source.failure = Failure;
    EXPECT_EQ(source.pullToExhaustion(task).error(), Failure);

    Task impatient(0.5);
    EXPECT_TRUE(source.pullToExhaustion(impatient).error().isCancelled());
    // The source stood at its end after the first pull. A position below that shows that pulling
    // starts anew and that the task cut it short.
    EXPECT_LT(source.currentPos(), 200'000);
    // The three pulls ended in success, failure and cancelling, and the source must have been
    // stopped after each.
    EXPECT_EQ(source.started, 0);
    EXPECT_EQ(task.indeterminate + impatient.indeterminate, 0);
}

TEST(QMSilenceGenerator, IsAsLongEachTime) {
    QMSilenceGenerator silence(10, StreamDescription::interleaved(44100, 2, 16));
    QMSoundGenerator generator(10);
    for (QMAudioSource *source :
         {static_cast<QMAudioSource *>(&silence), static_cast<QMAudioSource *>(&generator)}) {
        for (int run = 0; run < 2; run++) {
            source->start();
            // Ten frames of two channels are 20 zeros. Blocks of 4 frames leave a last one of 2,
            // and the second run only gets as many if start() goes back to the beginning.
            EXPECT_EQ(pullSamples(*source, 4), std::vector<float>(20));
            source->stop();
        }
    }
}

TEST(QMSoundMerger, LosesNothingOfEitherSide) {
    const auto left = counting(1, 901), right = counting(1, 1001);
    // The sides hand out at most 90 and 130 frames at once, so they get out of step, and the
    // merger has to keep what one side is ahead by.
    left->mostAtOnce = 90;
    right->mostAtOnce = 130;
    for (const bool exchanged : {false, true}) {
        QMSoundMerger merger(exchanged ? right : left, exchanged ? left : right);
        merger.start();
        const std::vector<float> frames = pullSamples(merger, 300);
        merger.stop();
        ASSERT_EQ(frames.size(), 2000U);
        // The channel with 900 frames is 0 while that side is on the left and 1 once exchanged.
        // From frame 900 on it is filled with zeros, while the other counts on to 1000.
        const size_t shorter = exchanged ? 1 : 0, longer = 1 - shorter;
        for (size_t i = 0; i < 1000; i++) {
            EXPECT_EQ(frames[2 * i + shorter], i < 900 ? float(i + 1) : 0);
            EXPECT_EQ(frames[2 * i + longer], float(i + 1));
        }
    }
}

TEST(QMSoundMerger, EndsWhenASideFails) {
    const auto left = counting(0, 100), right = counting(0, 1000);
    left->failure = Failure;
    QMSoundMerger merger(left, right);
    merger.start();
    // The left side fails after 100 frames instead of ending, so no silence may take its place: at
    // most 100 frames of two channels come out, not 1000.
    EXPECT_LE(pullSamples(merger, 50).size(), 200U);
    EXPECT_EQ(merger.error(), Failure);
}

TEST(QMConcatenateSources, GoesFromOneToTheNextWithinAPull) {
    const auto first = counting(0, 100), second = counting(100, 200);
    QMConcatenateSources all({first, second});
    for (int run = 0; run < 2; run++) {
        all.start();
        const AudioBlock block(all.format(), 150);
        int64_t frames = 150;
        // One call gets frames 0 to 99 from the first source and 100 to 149 from the second. The
        // second run needs start() to go back to the first source.
        ASSERT_TRUE(all.retrieveData(block.buffers(), frames));
        EXPECT_EQ(frames, 150);
        EXPECT_EQ(block.buffers().samples<float>(0)[149], 149);
        // 150 of 200 frames are done. The first source has been stopped on the way, so only the
        // one being read is started.
        EXPECT_EQ(all.approximatePos(), 0.75);
        EXPECT_EQ(first->started, 0);
        EXPECT_EQ(second->started, 1);
        all.stop();
        EXPECT_EQ(second->started, 0);
    }
}

TEST(QMConcatenateSources, BringsAllToOneFormat) {
    const auto stereo = std::make_shared<ListSource>(std::vector<float>{0.25, 0.75}, 2);
    QMConcatenateSources all({listOf({1, 2}), stereo});
    all.start();
    // The joined sound is mono, so the stereo frame becomes the mean of its channels: (0.25 +
    // 0.75) / 2 = 0.5.
    EXPECT_THAT(pullSamples(all), ElementsAre(1, 2, 0.5));
}

TEST(QMConcatenateSources, DoesNotSkipWhatFails) {
    const auto first = listOf({1, 2});
    first->failure = Failure;
    QMConcatenateSources all({first, listOf({3})});
    all.start();
    // A 3 at the end would mean that the failing source was treated like one that had ended.
    EXPECT_THAT(pullSamples(all), ElementsAre(1, 2));
    EXPECT_EQ(all.error(), Failure);
}

TEST(QMPushThroughSource, DeliversWhatWasPushed) {
    QMPushThroughSource source(2, 3);
    source.setRate(48000);
    EXPECT_EQ(source.format(), StreamDescription::native(48000, 2));
    // An empty pull isn't the end here: nothing has been pushed yet, and moreToCome() tells the
    // two cases apart.
    EXPECT_TRUE(pullSamples(source).empty());
    EXPECT_TRUE(source.moreToCome());

    AudioBlock block(source.format(), 4);
    // The channels of the block lie one after the other, so a single run of 8 numbers fills both:
    // 0 to 3 in the first, 4 to 7 in the second.
    std::iota(block.buffers().samples<float>(0), block.buffers().samples<float>(0) + 8, 0.0F);
    // There is room for 3 of the 4 frames, and the return value tells how many were taken.
    EXPECT_EQ(source.pushData(block.buffers(), 4), 3);
    EXPECT_EQ(source.framesInBuffer(), 3);
    EXPECT_THAT(pullSamples(source, 2), ElementsAre(0, 4, 1, 5, 2, 6));
}

TEST(QMBytesPushThroughSource, KeepsFramesWhole) {
    // A frame of two 16-bit channels takes 4 bytes, so 14 bytes have room for 3 whole frames,
    // which are 12 bytes.
    QMBytesPushThroughSource source(14);
    EXPECT_FALSE(source.setFormat(StreamDescription::native(44100, 2)));
    ASSERT_TRUE(source.setFormat(StreamDescription::interleaved(44100, 2, 16)));
    const int16_t samples[] = {0x100, 0x200, 0x300, 0x400, 0x500, 0x600, 0x700, 0x800};
    EXPECT_EQ(source.pushBytes(samples, sizeof samples), 12) << "no part of a frame that doesn't fit";
    EXPECT_EQ(source.bufferData(), 12);
    int16_t pulled[8] = {};
    int64_t frames = 4;
    // Asked for 4 frames, the source lowers the count to the 3 it has, and the last two values
    // stay 0.
    EXPECT_TRUE(source.retrieveData(AudioBuffers(pulled, sizeof pulled, 2), frames));
    EXPECT_EQ(frames, 3);
    EXPECT_THAT(pulled, ElementsAre(0x100, 0x200, 0x300, 0x400, 0x500, 0x600, 0, 0));
}
