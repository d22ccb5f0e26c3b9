#include "framework/model/SampleSearch.h"

#include "framework/services/QMTaskController.h"
#include "tests/support/Samples.h"

#include <array>
#include <cmath>
#include <gtest/gtest.h>
#include <random>

namespace {

using Found = std::optional<int64_t>;

struct SampleSearch : testing::Test {
    /// Fills stereo sound with quiet noise that gets louder towards the end. Tests set single samples.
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

/// Returns the places of silences, found by looking at each frame.
std::vector<int64_t> silencesIn(const std::vector<float> &samples, const QMSoundSelection &range,
                                Silence wanted) {
    std::vector<int64_t> found;
    int64_t start = range.start();
    for (int64_t frame = start; frame <= range.end(); ++frame) {
        const auto magnitude = [&](int channel) {
            return range.channelSelected(channel) ? std::abs(samples[size_t(frame * 2 + channel)]) : 0;
        };
        if (frame < range.end() && magnitude(0) <= wanted.level && magnitude(1) <= wanted.level)
            continue;
        if (frame - start > wanted.length)
            found.push_back(start + (frame - start) / 2);
        start = frame + 1;
    }
    return found;
}

TEST_F(SampleSearch, FindsTheSilencesThatSummariesOnlyHintAt) {
    std::mt19937 random(3);
    const auto upTo = [&](int most) { return int(random() % unsigned(most)); };
    for (int round = 0; round < 60; ++round) {
        const float level = std::array{0.0f, 0.00001f, 0.1f, 1.0f}[size_t(upTo(4))];
        // Makes stretches that are loud, or silent with a click here and there.
        for (size_t i = 0; i < samples.size();) {
            const bool isSilent = upTo(2) == 0;
            for (int left = upTo(12'000); left > 0 && i < samples.size(); --left, ++i)
                samples[i] = isSilent && upTo(6000) > 0 ? level * 0.99f : level * 1.01f + 0.00001f;
        }
        // Joined data has summaries of its own where its parts meet.
        const int64_t cut = upTo(90'000);
        const QMSoundData whole = data();
        const QMSoundData joined = whole.part(0, cut).joined(whole.part(cut, whole.length()));
        const QMSoundSelection range(upTo(20'000), 80'000 + upTo(20'000), uint16_t(1 + upTo(3)));
        for (const int64_t length : {0, 500, 2047, 2048, 4000}) {
            const Silence wanted{level, length};
            EXPECT_EQ(findSilences(joined, range, wanted, 100'000, task), silencesIn(samples, range, wanted))
                << "longer than " << length << " in round " << round;
        }
    }
    EXPECT_EQ(findSilences(data(), {7, 7}, {2, 1000}, 1, task), std::vector<int64_t>{50'000})
        << "in all of it";
}

TEST(ZeroCrossings, AreFoundOutsideWhatIsSelectedAndInsideTheSound) {
    // A wave of 100 frames rises through zero at 0, 100, 200 and so on.
    std::vector<float> left(2000), right(2000), both, late;
    for (size_t i = 0; i < left.size(); ++i) {
        left[i] = float(std::sin(2 * M_PI * double(i) / 100 + 1e-6));
        right[i] = float(std::sin(2 * M_PI * double(i + 30) / 100 + 1e-6)); // rises at 70, 170, 270 and so on
        both.insert(both.end(), {left[i], left[i]});
        late.insert(late.end(), {left[i], right[i]});
    }
    struct Case {
        const char *what;
        QMSoundData data;
        QMSoundSelection selection, expected;
    };
    std::vector<float> flat(2000, 0.5f);
    for (const Case &each : std::vector<Case>{
             {"outwards", dataOf(left), {330, 620, 1}, {300, 700, 1}},
             {"there already", dataOf(left), {300, 700}, {300, 700}},
             {"the only selected channel", dataOf(late, 2), {330, 620, 2}, {270, 670, 2}},
             {"both", dataOf(both, 2), {330, 620}, {300, 700}},
             {"none", dataOf(flat), {700, 1200}, {700, 1200}},
             {"the ends of the sound", dataOf(flat), {100, 1990}, {0, 2000}},
             {"the ends for both", dataOf(std::vector<float>(4000, 0.5f), 2), {100, 1990}, {0, 2000}}}) {
        const QMSoundSelection found = extendedToCrossings(each.data, each.selection);
        // With two channels, crossings are searched over 4 frames.
        const int tolerance = QString(each.what).contains("both") ? 2 : 0;
        EXPECT_NEAR(double(found.start()), double(each.expected.start()), tolerance) << each.what;
        EXPECT_NEAR(double(found.end()), double(each.expected.end()), tolerance) << each.what;
        EXPECT_EQ(found.mask(), each.expected.mask());
    }
}

} // namespace
