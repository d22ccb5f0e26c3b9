/*
 * Checks what a transformer does around its own transformData(): converting its input, passing on
 * position, length and errors, and starting and stopping its source. Two small transformers make
 * the results easy to work out, one by doubling samples and one by multiplying them with a running
 * count. A converter exists only while the format asked for differs from that of the source.
 */
#include "framework/sources/QMAudioTransformer.h"

#include "framework/sources/QMAudioConverter.h"
#include "framework/sources/QMFloatTransformer.h"
#include "tests/framework/sources/ListSource.h"
#include "tests/framework/sources/Pulling.h"

#include <gmock/gmock.h>

using platform::StreamDescription;
using testing::ElementsAre;

namespace {

class Doubler : public QMAudioTransformer {
public:
    using QMAudioTransformer::QMAudioTransformer;
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override {
        for (int i = 0; i < buffers.count(); i++) {
            // A buffer holds `channels` samples for each frame: two frames of interleaved stereo
            // are one buffer of 4 samples, while separate channels are two buffers of 2.
            for (int64_t sample = 0; sample < frames * buffers[i].channels; sample++)
                buffers.samples<float>(i)[sample] *= 2;
        }
    }
};

/// Multiplies each frame by its number.
class Rise : public QMFloatTransformer {
public:
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override {
        for (int64_t i = 0; i < frames; i++)
            buffers.samples<float>(0)[i] *= float(_position++);
    }

private:
    // Runs on from pull to pull, so the output tells how many frames were transformed before.
    int64_t _position = 0;
};

} // namespace

TEST(QMAudioTransformer, ConvertsOnlyWhatComesInAnotherFormat) {
    const auto source = std::make_shared<ListSource>(std::vector<float>{1, 2, 3, 4}, 2);
    Doubler doubler(source);
    EXPECT_EQ(doubler.format(), source->format());
    EXPECT_FALSE(doubler.converter());

    doubler.setFormat(StreamDescription::native(44100, 2));
    EXPECT_TRUE(doubler.converter());
    doubler.start();
    EXPECT_THAT(pullSamples(doubler), ElementsAre(2, 4, 6, 8));

    doubler.setFormat(source->format()); // changes the format while the transformer runs
    EXPECT_FALSE(doubler.converter());
    // The change of format has to leave exactly one start open, which stop() then ends. The source
    // begins anew, so all samples come again although the first pull had reached the end.
    EXPECT_EQ(source->started, 1);
    EXPECT_THAT(pullSamples(doubler), ElementsAre(2, 4, 6, 8));
    doubler.stop();
    EXPECT_EQ(source->started, 0);
}

TEST(QMAudioTransformer, HasNothingWithoutASource) {
    Doubler doubler;
    doubler.setFormat(StreamDescription::native(44100, 2));
    doubler.start();
    EXPECT_FALSE(doubler.isRunning());
    EXPECT_TRUE(pullSamples(doubler).empty());
}

TEST(QMAudioTransformer, PassesOnWhatItsSourceSays) {
    const auto source = std::make_shared<ListSource>(std::vector<float>(44100));
    source->failure = platform::Error{"Test", 1, "The disk is gone"};
    const auto inner = std::make_shared<Doubler>(source);
    Doubler outer(inner);
    outer.setFormat(StreamDescription::native(48000, 1));
    EXPECT_EQ(outer.approximateFrames(), 48000);
    outer.start();
    outer.jumpTo(22050);
    EXPECT_EQ(outer.currentPos(), 22050);
    // Jumps count frames of the source, while the pulled length counts those of the output: the
    // remaining 22050 frames at 44100 Hz become 24000 at 48000 Hz.
    EXPECT_EQ(pullSamples(outer).size(), 24000U);
    EXPECT_EQ(outer.error(), source->failure);
}

TEST(QMFloatTransformer, WorksOnWhileItIsBypassed) {
    Rise rise;
    rise.setSource(std::make_shared<ListSource>(std::vector<float>(6, 1)));
    rise.start();
    std::vector<float> heard;
    for (const bool bypass : {false, true, false}) {
        // In the second round the ones pass unchanged, but the count still goes from 2 to 4. The
        // last round therefore gives 4 and 5, not 2 and 3.
        rise.setBypass(bypass);
        const platform::AudioBlock block(rise.format(), 2);
        rise.retrieveAll(block.buffers(), 2);
        const auto *samples = block.buffers().samples<const float>(0);
        heard.insert(heard.end(), samples, samples + 2);
    }
    EXPECT_THAT(heard, ElementsAre(0, 1, 1, 1, 4, 5));
}
