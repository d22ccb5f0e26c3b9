#include "framework/sources/QMLiveEffect.h"

#include "framework/sources/QMSourceBuffer.h"
#include "tests/framework/sources/ListSource.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

/// Gains for all frames of a pull. They are equal, so that a mixture of two settings shows.
using Gains = std::vector<float>;

class Loudness : public QMLiveEffect<Gains> {
public:
    using QMLiveEffect::QMLiveEffect;
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override {
        for (int64_t i = 0; i < frames; i++)
            buffers.samples<float>(0)[i] *= settings()[size_t(i) % settings().size()];
    }
};

} // namespace

/// In a preview, the background pulls sound while the main thread follows a slider.
TEST(QMLiveEffect, TakesNewSettingsBetweenTwoPulls) {
    constexpr int64_t Frames = 1'000'000, Pull = 1024; // a pull is as long as the buffer's requests
    const auto effect = std::make_shared<Loudness>(Gains(Pull, 1));
    effect->readFrom(std::make_shared<ListSource>(std::vector<float>(Frames, 1)));
    QMSourceBuffer buffer(effect, Pull);
    buffer.setWaitForData(true);
    buffer.start();
    const platform::AudioBlock block(buffer.format(), Pull);
    const float *samples = block.buffers().samples<float>(0);
    float last = 1;
    for (int64_t done = 0, frames = Pull; buffer.retrieveData(block.buffers(), frames); frames = Pull) {
        ASSERT_EQ(std::count(samples, samples + frames, samples[0]), frames) << "in the middle of a pull";
        ASSERT_GE(samples[0], last);
        last = samples[0];
        done += frames;
        effect->setSettings(Gains(Pull, float(done)));
    }
    EXPECT_GT(last, Frames - 10 * Pull);
    buffer.stop();
}
