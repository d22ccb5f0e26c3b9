#include "app/display/SampleSearch.h"

#include "framework/services/QMTaskController.h"
#include "tests/support/Samples.h"

#include <gtest/gtest.h>

namespace {

using Found = std::optional<int64_t>;

struct SampleSearch : testing::Test {
    /// Quiet noise, louder towards the end, and in stereo what stands in the table.
    SampleSearch() {
        for (size_t i = 0; i < samples.size(); ++i)
            samples[i] = float(i % 7) * 0.1f * float(i) / float(samples.size());
    }
    QMSoundData data() const { return dataOf(samples, 2); }
    float &at(int64_t frame, int channel) { return samples[size_t(frame * 2 + channel)]; }

    std::vector<float> samples = std::vector<float>(200'000);
    const std::shared_ptr<QMTaskController> held = std::make_shared<QMTaskController>();
    QMTaskController &task = *held;
};

TEST_F(SampleSearch, FindsTheFirstOfTheLoudestFramesInWhatIsSelected) {
    at(30'000, 0) = -0.9f;
    at(90'000, 0) = 0.9f;
    at(60'000, 1) = 0.95f;
    at(10, 1) = 1.5f; // beyond full scale
    EXPECT_EQ(findMaximum(data(), {0, 100'000}, task), Found(10));
    EXPECT_EQ(findMaximum(data(), {11, 100'000}, task), Found(60'000));
    EXPECT_EQ(findMaximum(data(), {11, 100'000, 1}, task), Found(30'000));
    EXPECT_EQ(findMaximum(data(), {60'001, 100'000}, task), Found(90'000));
    EXPECT_EQ(findMaximum(data(), {5, 5}, task), Found());
}

TEST_F(SampleSearch, FindsTheNextClippedFrameBehindTheRunAtTheInsertionPoint) {
    for (const int frame : {500, 501, 502, 40'000, 99'999})
        at(frame, frame % 2) = -1;
    EXPECT_EQ(findClipped(data(), 0, task), Found(500));
    EXPECT_EQ(findClipped(data(), 500, task), Found(40'000));
    EXPECT_EQ(findClipped(data(), 40'000, task), Found(99'999));
    EXPECT_EQ(findClipped(data(), 99'999, task), Found());
}

} // namespace
