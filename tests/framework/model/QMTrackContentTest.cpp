#include "framework/model/QMTrackContent.h"

#include "tests/support/Samples.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <map>
#include <random>

static QMSoundData constant(int16_t value, int64_t frames) {
    return dataOf(std::vector(size_t(frames), value));
}

/// Returns three clips A, B and C of 100 frames with the samples 1, 2 and 3, and gaps of 50 frames between
/// them.
static QMTrackContent threeClips() {
    QMTrackContent content{constant(1, 100), {}, {{{}, {{0, 1}, {99, 1}}}}, 1000};
    content.replace({150, 150}, constant(2, 100));
    content.replace({300, 300}, constant(3, 100));
    return content;
}

static std::map<int, int64_t> placesOnTimeline(const QMTrackContent &content) {
    std::map<int, int64_t> places;
    const std::vector<int16_t> samples = samplesOf(content.data);
    for (size_t i = samples.size(); i-- > 0;)
        if (samples[i])
            places[samples[i]] = content.offset + int64_t(i);
    return places;
}

using Places = std::map<int, int64_t>;

TEST(QMTrackContent, KeepsLaterClipsInPlaceAsFarAsGapsAllow) {
    const QMTrackContent start = threeClips();
    EXPECT_EQ(start.clips(), (std::vector<QMClip>{{0, 100, 50}, {150, 250, 50}, {300, 400, 0}}));
    EXPECT_EQ(placesOnTimeline(start), (Places{{1, 1000}, {2, 1150}, {3, 1300}}));

    const struct {
        const char *what;
        QMSoundSelection range;
        int64_t newLength;
        Places places;
        std::vector<QMClip> clips;
    } cases[] = {
        {"shorter",
         {20, 60},
         0,
         {{1, 1000}, {2, 1150}, {3, 1300}},
         {{0, 60, 90}, {150, 250, 50}, {300, 400, 0}}},
        {"longer",
         {20, 20},
         30,
         {{1, 1000}, {2, 1150}, {3, 1300}, {9, 1020}},
         {{0, 130, 20}, {150, 250, 50}, {300, 400, 0}}},
        {"longer than a gap",
         {20, 20},
         70,
         {{1, 1000}, {2, 1170}, {3, 1300}, {9, 1020}},
         {{0, 170, 0}, {170, 270, 30}, {300, 400, 0}}},
        {"longer than all",
         {20, 20},
         200,
         {{1, 1000}, {2, 1300}, {3, 1400}, {9, 1020}},
         {{0, 300, 0}, {300, 400, 0}, {400, 500, 0}}},
        {"a whole clip", {150, 250}, 0, {{1, 1000}, {3, 1300}}, {{0, 100, 200}, {300, 400, 0}}},
        {"the first clip", {0, 100}, 0, {{2, 1150}, {3, 1300}}, {{0, 100, 50}, {150, 250, 0}}},
        {"the last clip", {300, 400}, 0, {{1, 1000}, {2, 1150}}, {{0, 100, 50}, {150, 250, 0}}},
        {"into a gap",
         {120, 120},
         10,
         {{1, 1000}, {2, 1150}, {3, 1300}, {9, 1120}},
         {{0, 100, 20}, {120, 130, 20}, {150, 250, 50}, {300, 400, 0}}},
        {"over a gap",
         {90, 160},
         70,
         {{1, 1000}, {2, 1160}, {3, 1300}, {9, 1090}},
         {{0, 250, 50}, {300, 400, 0}}},
        {"before all",
         {-30, -20},
         10,
         {{9, 980}, {1, 1000}, {2, 1150}, {3, 1300}},
         {{0, 10, 10}, {20, 120, 50}, {170, 270, 50}, {320, 420, 0}}},
        {"behind all",
         {450, 480},
         10,
         {{1, 1000}, {2, 1150}, {3, 1300}, {9, 1450}},
         {{0, 100, 50}, {150, 250, 50}, {300, 400, 50}, {450, 460, 0}}},
    };
    for (const auto &[what, range, newLength, places, clips] : cases) {
        QMTrackContent content = start;
        const QMSoundSelection now = content.replace(range, constant(9, newLength));
        EXPECT_EQ(placesOnTimeline(content), places) << what;
        EXPECT_EQ(content.clips(), clips) << what;
        EXPECT_EQ(now.length(), newLength) << what;
        const std::vector<int16_t> samples = samplesOf(content.data);
        EXPECT_TRUE(std::all_of(samples.begin() + now.start(), samples.begin() + now.end(),
                                [](int16_t sample) { return sample == 9; }))
            << what;
    }
}

TEST(QMTrackContent, LaysClipsWhereThereIsSilence) {
    const struct {
        const char *what;
        QMSoundSelection range;
        int64_t distance;
        Places places;
        std::vector<QMClip> clips;
    } cases[] = {
        {"right behind all",
         {150, 250},
         250,
         {{1, 1000}, {2, 1400}, {3, 1300}},
         {{0, 100, 200}, {300, 400, 0}, {400, 500, 0}}},
        {"far behind all",
         {0, 100},
         500,
         {{1, 1500}, {2, 1150}, {3, 1300}},
         {{0, 100, 50}, {150, 250, 100}, {350, 450, 0}}},
        {"before all",
         {300, 400},
         -500,
         {{1, 1000}, {2, 1150}, {3, 800}},
         {{0, 100, 100}, {200, 300, 50}, {350, 450, 0}}},
        {"two at once",
         {0, 250},
         400,
         {{1, 1400}, {2, 1550}, {3, 1300}},
         {{0, 100, 0}, {100, 200, 50}, {250, 350, 0}}},
    };
    for (const auto &[what, range, distance, places, clips] : cases) {
        QMTrackContent content = threeClips();
        const size_t swaps = content.swaps.size();
        content.moveClips(range, distance);
        EXPECT_EQ(placesOnTimeline(content), places) << what;
        EXPECT_EQ(content.clips(), clips) << what;
        EXPECT_EQ(content.swaps.size(), swaps) << what << ": markers stay";
    }
}

TEST(QMTrackContent, CropsItsGapsToo) {
    const struct {
        QMSoundSelection range;
        std::vector<QMClip> clips;
        int64_t offset;
    } cases[] = {{{50, 200}, {{0, 50, 50}, {100, 150, 0}}, 1000},
                 {{120, 280}, {{0, 100, 0}}, 1030},
                 {{-70, 170}, {{0, 100, 50}, {150, 170, 0}}, 1000},
                 {{240, 900}, {{0, 10, 50}, {60, 160, 0}}, 1000}};
    for (const auto &[range, clips, offset] : cases) {
        QMTrackContent content = threeClips();
        content.crop(range);
        EXPECT_EQ(content.clips(), clips) << range.start();
        EXPECT_EQ(content.offset, offset) << range.start();
    }
}

/// Returns clips from 0 to 100 and from 150 to 300, the second with a cut at 200.
static QMTrackContent cutClips() { return {constant(1, 300), {{100, 50}, {200, 0}}, {}, 1000}; }

TEST(QMTrackContent, LetsTheUserSelectInOneClip) {
    const struct {
        QMSoundSelection wanted, previous, got;
    } cases[] = {{{20, 80}, {50, 50}, {20, 80}},          {{50, 250}, {50, 50}, {50, 100}},
                 {{120, 250}, {250, 250}, {200, 250}},    {{200, 250}, {200, 200}, {200, 250}},
                 {{160, 200}, {200, 200}, {160, 200}},    {{120, 180}, {120, 120}, {180, 180}},
                 {{-2000, -2000}, {0, 0}, {-1000, -1000}}};
    for (const auto &[wanted, previous, expected] : cases) {
        const QMSoundSelection got = cutClips().adjustSelection(wanted, previous);
        EXPECT_EQ(got, expected) << wanted.start() << " to " << wanted.end() << " after " << previous.start()
                                 << ": " << got.start() << " to " << got.end();
    }
}

TEST(QMTrackContent, MovesWhatAnUnlockedGapPartsFromItsBeginning) {
    QMTrackContent content = cutClips();
    EXPECT_FALSE(content.canMoveClip(120, true)) << "there is no clip";
    EXPECT_TRUE(content.canMoveClip(50, true));
    EXPECT_FALSE(content.canMoveClip(50, false));
    EXPECT_TRUE(content.canMoveClip(160, false));
    content.gaps[0].locked = true;
    EXPECT_FALSE(content.canMoveClip(160, false));
    EXPECT_TRUE(content.canMoveClip(250, false));
}

TEST(QMTrackContent, StretchesCurvesWithTheirSound) {
    QMTrackContent content{constant(1, 3000), {}, {{{}, {{0, 1}, {1500, 0.2F}, {2999, 1}}}}};
    content.replace({1000, 2000}, constant(1, 1500));
    EXPECT_NEAR(valueOfCurve(content.envelopes[0].points, 1750, 1), 0.2, 1e-6);
    EXPECT_NEAR(valueOfCurve(content.envelopes[0].points, 1375, 1), 0.333, 2e-3);
}

TEST(QMTrackContent, NeverHasSoundUnderAGapNorBendsACurveElsewhere) {
    std::mt19937 random(11);
    QMTrackContent content{constant(1, 1000), {}, {{{}, {{0, 1}, {500, 0.2F}, {999, 0.7F}}}}, 0};
    for (int step = 0; step < 3000; step++) {
        const int64_t length = content.data.length();
        const int64_t from = int64_t(random() % size_t(length + 200)) - 50;
        const int64_t to = from + int64_t(random() % 300);
        const QMTrackContent before = content;
        const auto gap = content.gaps.empty() ? QMGap() : content.gaps[random() % content.gaps.size()];
        QMSoundSelection changed;
        switch (random() % 8) {
        case 0:
            content.split(from);
            continue;
        case 1:
            content.removeGap(gap);
            continue;
        case 2:
            content.resizeGap(gap, int64_t(random() % 100));
            content.settleEnvelopes();
            continue;
        case 3:
            changed = content.replace({from, to}, constant(1, to - from), {{{}, {{0, 0.5F}}}});
            break;
        default:
            changed = content.replace({from, from + (to - from) / 2}, constant(1, int64_t(random() % 100)));
        }
        const std::vector<int16_t> samples = samplesOf(content.data);
        int64_t last = -1;
        for (const QMGap &other : content.gaps) {
            ASSERT_GT(other.position, last) << step;
            last = other.end();
            ASSERT_LT(other.end(), std::max<int64_t>(content.data.length(), 1)) << step;
            for (int64_t i = other.position; i < other.end(); i++)
                ASSERT_EQ(samples[size_t(i)], 0) << step;
        }
        // The envelope before the change stays the same.
        const float standard = 1;
        for (int64_t frame = 0; frame < changed.start(); frame++) {
            const int64_t old = frame + content.offset - before.offset;
            if (old < 0 || old >= before.data.length() || before.posInGap(old) || before.clipEnd(old) == old)
                continue;
            ASSERT_NEAR(valueOfCurve(content.envelopes[0].points, frame, standard),
                        valueOfCurve(before.envelopes[0].points, old, standard), 0.01)
                << step << " at " << frame;
        }
    }
}
