#include "framework/model/QMTrack.h"

#include "framework/model/QMTrackPiece.h"
#include "framework/services/QMAccessController.h"
#include "framework/services/QMUndoManager.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "platform/events/Notifications.h"
#include "tests/support/Samples.h"
#include "tests/support/SmartEdits.h"

#include <cmath>
#include <functional>
#include <gtest/gtest.h>
#include <limits>
#include <numeric>
#include <optional>
#include <random>

/// Returns interleaved frames whose samples a function computes from the frame and channel.
template <class F> static QMSoundData soundOf(int channels, int64_t frames, F sample) {
    std::vector<int16_t> samples;
    for (int64_t i = 0; i < frames; i++)
        for (int channel = 0; channel < channels; channel++)
            samples.push_back(int16_t(sample(i, channel)));
    return dataOf(samples, channels);
}

static std::shared_ptr<QMTrack> steadyTrack(int64_t frames) {
    return trackOf(soundOf(1, frames, [](int64_t, int) { return 10'000; }));
}

TEST(QMTrack, EditsInTheMiddleOfASteadySoundLeaveNoStep) {
    setSmartEdits(20); // 441 frames on each side
    const int64_t widths[] = {0, 1, 100, 441, 5000};
    for (const int64_t width : widths) {
        for (const int64_t place : {3, 200, 4000, 9997}) {
            const auto track = steadyTrack(10'000);
            track->sound()->setSelection({place, std::min<int64_t>(place + width, 9999)});
            const QMTrackPiece piece = track->copy();
            const int64_t copied = track->sound()->selection().length();
            EXPECT_EQ(piece.length(), copied);
            track->clear();
            EXPECT_EQ(track->sound()->length(), 10'000 - copied);
            const int64_t middle = track->sound()->length() / 2;
            track->sound()->setSelection({middle, middle});
            ASSERT_TRUE(track->paste(piece));
            EXPECT_EQ(track->sound()->length(), 10'000);
            for (const int16_t sample : samplesOf(*track))
                ASSERT_NEAR(sample, 10'000, 2) << width << " at " << place;
        }
    }
}

/// Returns a track of two clips, with a gap between them in its middle.
static std::shared_ptr<QMTrack> twoClips(const QMSoundData &data, int64_t gap) {
    setSmartEdits(0);
    const auto track = trackOf(data);
    track->sound()->setSelection({data.length() / 2, data.length() / 2});
    track->splitClip();
    track->resizeGap(track->gaps().front(), gap);
    return track;
}

TEST(QMTrack, FadesWithNothingFromBeyondAGap) {
    const auto steady = [] { return twoClips(steadyTrack(10'000)->sound()->data(), 50); };
    const auto cut = steady();
    setSmartEdits(20);
    cut->sound()->setSelection({4990, 5060});
    cut->clear();
    ASSERT_EQ(cut->sound()->length(), 9'980);
    for (const int16_t sample : samplesOf(*cut))
        ASSERT_NEAR(sample, 10'000, 2);

    const auto source = steady();
    setSmartEdits(20);
    source->sound()->setSelection({5010, 8000});
    const QMTrackPiece piece = source->copy();
    const auto quiet = trackOf(soundOf(1, 4'000, [](int64_t, int) { return 0; }));
    quiet->sound()->setSelection({2000, 2000});
    ASSERT_TRUE(quiet->paste(piece));
    const std::vector<int16_t> samples = samplesOf(*quiet);
    for (size_t i = 0; i < 2040; i++)
        ASSERT_EQ(samples[i], 0) << i;
    EXPECT_EQ(samples[2040], 10'000);
}

TEST(QMTrack, FadesWhatWasCutWhereNothingFollows) {
    setSmartEdits(20);
    const auto track = steadyTrack(10'000);
    track->sound()->setSelection({0, 3000});
    track->clear();
    track->sound()->setSelection({5000, 7000});
    track->clear();
    const std::vector<int16_t> samples = samplesOf(*track);
    ASSERT_EQ(samples.size(), 5000U);
    int steepest = 0;
    for (size_t i = 1; i < samples.size(); i++)
        steepest = std::max(steepest, std::abs(samples[i] - samples[i - 1]));
    EXPECT_LT(steepest, 400); // a sound begins within a ms
    EXPECT_LT(samples.front(), 30);
    EXPECT_LT(samples.back(), 30);
    EXPECT_EQ(samples[2500], 10'000);
}

TEST(QMTrack, CutsHardWhenTheUserWantsThat) {
    setSmartEdits(0);
    const auto track = trackOf(soundOf(1, 100, [](int64_t i, int) { return i; }));
    track->sound()->setSelection({20, 30});
    const QMTrackPiece piece = track->copy();
    track->clear();
    track->sound()->setSelection({0, 0});
    ASSERT_TRUE(track->paste(piece));
    EXPECT_EQ(samplesOf(*track), samplesOf(soundOf(1, 100, [](int64_t i, int) {
                  return i < 10 ? i + 20 : i < 30 ? i - 10 : i;
              })));
    EXPECT_EQ(track->sound()->selection(), QMSoundSelection(0, 10));
}

TEST(QMTrack, EditsOfOneChannelLeaveTheOtherAsItWas) {
    setSmartEdits(20);
    const auto noise = [](int64_t i, int channel) { return (i * 7919 + channel * 31) % 20'000 - 10'000; };
    const QMSoundData data = soundOf(2, 8000, noise);
    const std::vector<int16_t> before = samplesOf(data);
    const auto other = trackOf(soundOf(1, 1000, [](int64_t, int) { return 123; }));
    other->sound()->setSelection({100, 900});
    const QMTrackPiece piece = other->copy();
    for (int edit = 0; edit < 4; edit++) {
        const auto track = trackOf(data);
        track->sound()->setSelection({edit == 3 ? -1000 : 3000, edit == 3 ? 2000 : 5000, 0b01});
        if (edit == 0)
            track->clear();
        else if (edit != 2)
            track->silence();
        else
            ASSERT_TRUE(track->paste(piece));
        const std::vector<int16_t> after = samplesOf(*track);
        ASSERT_EQ(after.size(), before.size());
        int64_t changed = 0;
        for (size_t i = 0; i < after.size(); i += 2) {
            ASSERT_EQ(after[i + 1], before[i + 1]) << edit << " at " << i / 2;
            changed += after[i] != before[i];
        }
        EXPECT_GT(changed, 1900) << edit;
        EXPECT_LT(changed, 3000) << edit;
    }
}

TEST(QMTrack, NobodyHearsASplit) {
    setSmartEdits(20);
    const auto track = steadyTrack(10'000);
    const std::vector<int16_t> before = samplesOf(*track);
    const auto split = [&] {
        track->sound()->setSelection({5000, 5000});
        track->splitClip();
        ASSERT_EQ(track->content().clips().size(), 2U);
        ASSERT_EQ(samplesOf(*track), before);
    };
    split();
    track->mergeClips(track->gaps().front());
    EXPECT_TRUE(track->gaps().empty());
    EXPECT_EQ(samplesOf(*track), before);

    // A split also stays inaudible when a part next to it is removed or inserted.
    split();
    track->sound()->setSelection({5000, 7000});
    const QMTrackPiece piece = track->copy();
    track->clear();
    ASSERT_TRUE(track->paste(piece));
    for (const int16_t sample : samplesOf(*track))
        ASSERT_NEAR(sample, 10'000, 2);
}

TEST(QMTrack, SplitsOnlyOnceInAPlace) {
    const auto track = steadyTrack(10'000);
    track->splitClip({5000, 5000});
    const auto undo = std::make_shared<QMUndoManager>(track->accessController());
    track->setUndoManager(undo);
    for (const int64_t border : {0, 5000, 10'000})
        track->splitClip({border, border});
    EXPECT_FALSE(undo->canUndo());
    EXPECT_EQ(track->gaps().size(), 1U);
}

/// Returns the largest step between two neighbouring samples.
static int steepestStep(const QMTrack &track) {
    int steepest = 0;
    const std::vector<int16_t> samples = samplesOf(track);
    for (size_t i = 1; i < samples.size(); i++)
        steepest = std::max(steepest, std::abs(samples[i] - samples[i - 1]));
    return steepest;
}

TEST(QMTrack, FadesClipsThatASplitCutWhereTheyMoveApart) {
    setSmartEdits(20);
    const std::function<void(QMTrack &)> moves[] = {
        [](QMTrack &track) { track.resizeGap(track.gaps().front(), 1000); },
        [](QMTrack &track) { EXPECT_TRUE(track.clear({3000, 4000})); },
        [](QMTrack &track) { EXPECT_TRUE(track.clear({4000, 5000})); },
        [](QMTrack &track) {
            EXPECT_TRUE(track.clear({3900, 4900})); // the rest of the clip is too short for a whole fade
        },
    };
    for (const auto &move : moves) {
        const auto track = steadyTrack(10'000);
        track->sound()->setSelection({5000, 5000});
        track->splitClip();
        move(*track);
        ASSERT_EQ(track->gaps().front().length, 1000);
        EXPECT_LT(steepestStep(*track), 400);
    }
}

TEST(QMTrack, JoinsClipsThatMeetWhenOneIsDragged) {
    setSmartEdits(20);
    QMTrackContent content = steadyTrack(10'000)->content();
    content.split(3000);
    content.split(6000);
    content.moveClips({3000, 6000}, 7000);
    EXPECT_EQ(content.clips(),
              (std::vector<QMClip>{{0, 3000, 3000}, {6000, 10'000, 0}, {10'000, 13'000, 0}}));
    EXPECT_LT(steepestStep(*trackOf(content.data)), 400);
}

TEST(QMTrack, FadesWhereAPieceForOneChannelIsOfAnotherLength) {
    setSmartEdits(20);
    const auto steady = [](int channels) {
        return trackOf(soundOf(channels, 20'000, [](int64_t, int) { return 10'000; }));
    };
    const QMTrackPiece piece = steady(1)->copy({5000, 9000}).value();
    for (const int64_t length : {2000, 6000}) {
        const auto track = steady(2);
        ASSERT_TRUE(track->paste({8000, 8000 + length, 0b01}, piece, nullptr));
        const std::vector<int16_t> samples = samplesOf(*track);
        EXPECT_EQ(samples.size(), size_t(40'000 + 2 * std::max<int64_t>(4000 - length, 0)));
        for (size_t i = 2; i < samples.size(); i++)
            ASSERT_LT(std::abs(samples[i] - samples[i - 2]), 400)
                << length << ": channel " << i % 2 << " at " << i / 2;
    }
}

TEST(QMTrack, HasNothingForEffectsWhereOnlyWhatLiesBeyondItIsSelected) {
    const auto track = steadyTrack(1000);
    EXPECT_EQ(track->selectionForEffect({900, 1200}), QMSoundSelection(900, 1000));
    EXPECT_TRUE(track->selectionForEffect({1100, 1200}).isEmpty()) << "an earlier edit may have cut it off";
}

TEST(QMTrack, FadesWhatWasCutWhereItComesToTheEndOfAClip) {
    setSmartEdits(20);
    const auto arch = [] { // begins and ends in silence
        return trackOf(
            soundOf(1, 10'000, [](int64_t i, int) { return 10'000 * std::sin(double(i) * M_PI / 9999); }));
    };
    const QMTrackPiece piece = arch()->copy({3000, 6000}).value();
    for (const int64_t place : {0, 10'000}) {
        const auto track = arch();
        ASSERT_TRUE(track->paste({place, place}, piece, nullptr));
        EXPECT_EQ(track->sound()->length(), 13'000);
        EXPECT_LT(steepestStep(*track), 400) << place;
    }
    for (const QMSoundSelection &end : {QMSoundSelection(0, 4000), QMSoundSelection(7000, 10'000)}) {
        const auto track = steadyTrack(10'000);
        const QMTrackPiece cut = track->copy(end).value();
        ASSERT_TRUE(track->clear(end));
        const int64_t place = end.start() == 0 ? 0 : track->sound()->length();
        ASSERT_TRUE(track->paste({place, place}, cut, nullptr));
        for (const int16_t sample : samplesOf(*track))
            ASSERT_NEAR(sample, 10'000, 50) << "it comes back as if it had never been away";
    }
}

TEST(QMTrack, RepeatsALoopWithoutASeam) {
    setSmartEdits(20);
    for (const double phase : {0.0, M_PI / 2}) { // the second one begins and ends where it crosses zero
        const auto loop = [=](int64_t times) {
            return trackOf(soundOf(1, times * 5000, [=](int64_t i, int) {
                return std::lround(10'000 * std::cos(double(i) * M_PI / 50 + phase));
            }));
        };
        const QMTrackPiece whole = loop(1)->copy({0, 5000}).value(), part = loop(3)->copy({0, 5000}).value();
        for (const QMSoundSelection &place :
             {QMSoundSelection(0, 0), {5000, 5000}, {5000, 10'000}, {15'000, 15'000}})
            for (const QMTrackPiece &piece : {whole, part}) {
                const auto track = loop(3);
                ASSERT_TRUE(track->paste(place, piece, nullptr));
                std::vector<int16_t> samples = samplesOf(*track);
                std::vector<int16_t> expected = samplesOf(*loop(place.isEmpty() ? 4 : 3));
                for (std::vector<int16_t> *all : {&samples, &expected})
                    all->resize(all->size() - 500); // a part is faded at the end of the track
                EXPECT_EQ(samples, expected) << place.start();
            }
    }
}

TEST(QMTrack, GrowsByPiecesWithoutASeam) {
    setSmartEdits(20);
    const auto wave = [](int64_t frames) {
        return trackOf(soundOf(
            1, frames, [](int64_t i, int) { return std::lround(10'000 * std::cos(double(i) * M_PI / 50)); }));
    };
    const auto sound = wave(20'000);
    for (const int64_t start : {0, 5000}) // only the second piece has sound before it
        for (const bool atStart : {false, true}) {
            const QMTrackPiece piece = sound->copy({start, start + 5000}).value();
            const auto track = trackOf(QMSoundData(piece.data.quality()));
            for (int64_t place = 0; place < 15'000; place += 5000)
                ASSERT_TRUE(track->paste({atStart ? 0 : place, atStart ? 0 : place}, piece, nullptr));
            const std::vector<int16_t> samples = samplesOf(*track), expected = samplesOf(*wave(15'000));
            ASSERT_EQ(samples.size(), expected.size());
            for (size_t i = 500; i < samples.size() - 500; i++) // the ends are faded
                ASSERT_NEAR(samples[i], expected[i], 4) << start << " at " << i;
        }
}

TEST(QMTrack, ClosesAGapWithoutAStepWhereAClipWasRemoved) {
    setSmartEdits(20);
    const auto track = trackOf(soundOf(1, 20'000, [](int64_t i, int) { // each clip has its own level
        return 4000 * (1 + i / 5000);
    }));
    track->splitClip({5000, 10'000});
    ASSERT_TRUE(track->clear({5000, 10'000}));
    ASSERT_EQ(track->gaps().front().length, 5000);
    track->resizeGap(track->gaps().front(), 0);
    const std::vector<int16_t> samples = samplesOf(*track);
    for (size_t i = 4501; i < 5500; i++)
        ASSERT_LT(std::abs(samples[i] - samples[i - 1]), 500) << i;
}

/// A sound that begins after a pause has no fade there, wherever it is cut.
TEST(QMTrack, KeepsTheAttackOfADrumHit) {
    setSmartEdits(20);
    const auto hits = [](int64_t pause) {
        return trackOf(soundOf(1, pause + 5000, [=](int64_t i, int) { return i < pause ? 0 : 10'000; }));
    };
    const std::vector<int16_t> hit = samplesOf(*hits(0));
    const auto expectHit = [&](const QMTrack &track, int64_t place) {
        const std::vector<int16_t> samples = samplesOf(track);
        EXPECT_TRUE(std::equal(hit.begin(), hit.begin() + 2000, samples.begin() + place)) << place;
    };
    auto track = hits(5000);
    const QMTrackPiece copy = track->copy({5000, 8000}).value();
    ASSERT_TRUE(track->clear({0, 5000}));
    expectHit(*track, 0);
    track = hits(9000);
    ASSERT_TRUE(track->clear({3000, 9000}));
    expectHit(*track, 3000);
    track = hits(9000);
    ASSERT_TRUE(track->paste({4000, 4000}, copy, nullptr));
    expectHit(*track, 4000);

    const QMTrackPiece pause = hits(5000)->copy({1000, 5000}).value(); // up to the next hit
    track = hits(0);
    ASSERT_TRUE(track->paste({3000, 3000}, pause, nullptr));
    const std::vector<int16_t> samples = samplesOf(*track);
    EXPECT_EQ(*std::max_element(samples.begin() + 3500, samples.begin() + 6500), 0);
    EXPECT_LT(steepestStep(*track), 400);
    track = hits(5000);
    ASSERT_TRUE(track->paste({5000, 5000}, copy, nullptr));
    expectHit(*track, 8000);
    track = hits(5000);
    track->splitClip({2000, 5000});
    ASSERT_TRUE(track->clear({2000, 5000}));
    expectHit(*track, 5000);
}

TEST(QMTrack, FadesWhereTheBeginningOfASoundFollowsInItsMiddle) {
    setSmartEdits(20);
    const auto track = trackOf(soundOf(1, 20'000, [](int64_t i, int) { return std::min<int64_t>(i, 9000); }));
    ASSERT_TRUE(track->paste({8000, 8000}, track->copy({0, 8000}).value(), nullptr));
    const std::vector<int16_t> samples = samplesOf(*track);
    EXPECT_LT(samples[7999], 100);
    EXPECT_EQ(samples[8001], 1);
}

/// Each hit still rings when the next one begins.
TEST(QMTrack, ChangesNothingBehindASeam) {
    setSmartEdits(20);
    const auto hits = trackOf(soundOf(1, 20'000, [](int64_t i, int) {
        return 9000 * std::exp(double(i % 5000) / -4000) + 200 * (i / 5000);
    }));
    const std::vector<int16_t> before = samplesOf(*hits);
    const QMTrackPiece bar = hits->copy({5000, 10'000}).value();
    const auto expectHit = [&](int64_t place, int64_t original) {
        const std::vector<int16_t> now = samplesOf(*hits);
        EXPECT_TRUE(std::equal(now.begin() + place, now.begin() + place + 4000, before.begin() + original))
            << place;
    };
    for (const int64_t end : {20'000, 25'000})
        ASSERT_TRUE(hits->paste({end, end}, bar, nullptr));
    expectHit(20'000, 5000);
    expectHit(25'000, 5000);
    ASSERT_TRUE(hits->clear({5000, 10'000}));
    expectHit(5000, 10'000);
    ASSERT_TRUE(hits->silence({5000, 10'000}));
    const std::vector<int16_t> now = samplesOf(*hits);
    EXPECT_EQ(std::count(now.begin() + 5000, now.begin() + 10'000, 0), 5000);
}

TEST(QMTrack, FadesOverCutsInQuietSound) {
    setSmartEdits(20);
    const auto track =
        trackOf(soundOf(1, 20'000, [](int64_t i, int) { return 140 * std::sin(double(i) * M_PI / 220); }));
    ASSERT_TRUE(track->clear({5060, 7150})); // from a crest to a trough
    EXPECT_LT(steepestStep(*track), 10);
}

TEST(QMTrack, LetsAShortPieceBeHeardInLoudSound) {
    setSmartEdits(20);
    const auto piece = trackOf(soundOf(1, 200, [](int64_t, int) { return 10'000; }))->copy({0, 200}).value();
    const auto track = trackOf(soundOf(1, 20'000, [](int64_t, int) { return -10'000; }));
    ASSERT_TRUE(track->paste({9000, 9000}, piece, nullptr));
    const std::vector<int16_t> samples = samplesOf(*track);
    EXPECT_GT(std::accumulate(samples.begin() + 9000, samples.begin() + 9200, 0), 200 * 5000);
}

TEST(QMTrack, JoinsClipsThatWereApartAsIfTheyHadNeverBeen) {
    setSmartEdits(20);
    const auto partAndJoin = [](QMTrack &track, const std::function<void(QMTrack &)> &meanwhile = {}) {
        track.splitClip({5000, 5000});
        track.resizeGap(track.gaps().front(), 1000);
        if (meanwhile)
            meanwhile(track);
        track.resizeGap(track.gaps().front(), 300);
        track.resizeGap(track.gaps().front(), 0);
        track.mergeClips(track.gaps().front());
        EXPECT_TRUE(track.gaps().empty());
    };
    const std::vector<float> floats(20'000, 0.7F);
    const auto stereo = trackOf(dataOf(floats, 2));
    partAndJoin(*stereo);
    std::vector<float> joined(floats.size());
    stereo->sound()->readData(joined.data(), 0, 10'000);
    EXPECT_EQ(joined, floats);

    const auto track = steadyTrack(10'000);
    const std::vector<int16_t> before = samplesOf(*track);
    partAndJoin(*track, [](QMTrack &track) { EXPECT_TRUE(track.clear({100, 300})); });
    EXPECT_EQ(samplesOf(*track), std::vector(before.begin(), before.end() - 200)) << "also after other edits";
    partAndJoin(*track, [](QMTrack &track) { EXPECT_TRUE(track.silence({4800, 5000})); });
    EXPECT_LT(samplesOf(*track)[4990], 100) << "which stay, if they were made there";
}

TEST(QMTrack, TakesNoHarmFromWhatAFileSaysOfItsGaps) {
    const auto track = steadyTrack(1000);
    for (const qlonglong before : {-1LL, 20LL, 600LL, std::numeric_limits<qlonglong>::min(), 1LL << 62}) {
        track->metadata()->setValue(
            "QMGapsList",
            QVariantList{QVariantMap{
                {"pos", 500}, {"length", 10}, {"whole", QByteArray(99, 'x')}, {"wholeBefore", before}}});
        track->resizeGap(track->gaps().front(), 0);
        track->resizeGap(track->gaps().front(), 10);
        EXPECT_EQ(track->sound()->length(), 1000);
    }
}

TEST(QMTrack, LosesAStretchOfTimeOverClipsAndGaps) {
    setSmartEdits(0);
    const struct {
        QMSoundSelection range;
        std::vector<QMClip> clips;
        int64_t offset;
    } cases[] = {
        {{100, 300}, {{0, 4800, 500}, {5300, 10'300, 0}}, 3000},
        {{4000, 6000}, {{0, 8500, 0}}, 3000},
        {{5200, 6000}, {{0, 5000, 200}, {5200, 9700, 0}}, 3000},
        {{-2000, -1000}, {{0, 5000, 500}, {5500, 10'500, 0}}, 2000},
        {{-1000, 5200}, {{0, 5000, 0}}, 2300},
        {{12'000, 13'000}, {{0, 5000, 500}, {5500, 10'500, 0}}, 3000},
    };
    for (const auto &[range, clips, offset] : cases) {
        const auto track = twoClips(steadyTrack(10'000)->sound()->data(), 500);
        track->setOffset(3000);
        track->removeTime(range);
        EXPECT_EQ(track->content().clips(), clips) << range.start();
        EXPECT_EQ(track->offset(), offset) << range.start();
    }
}

TEST(QMTrack, PastesInItsOwnQuality) {
    setSmartEdits(0);
    const QMTrackPiece piece{dataOf(std::vector(48'000, 0.5F), 1, 48000)};
    const auto track = trackOf(soundOf(2, 10, [](int64_t, int) { return 0; }));
    track->sound()->setSelection({5, 5});
    ASSERT_TRUE(track->paste(piece));
    EXPECT_NEAR(double(track->sound()->length()), 44'110, 1);
    const std::vector<int16_t> samples = samplesOf(*track);
    EXPECT_NEAR(samples[44'000], 16'384, 2);
    EXPECT_NEAR(samples[44'001], 16'384, 2);
}

TEST(QMTrack, PastesAtAPointIntoAllChannels) {
    setSmartEdits(0);
    const auto track = trackOf(soundOf(2, 10, [](int64_t, int) { return 5; }));
    track->sound()->setSelection({4, 4, 0b01});
    ASSERT_TRUE(track->paste({soundOf(2, 3, [](int64_t, int) { return 7; })}));
    EXPECT_EQ(samplesOf(*track),
              samplesOf(soundOf(2, 13, [](int64_t i, int) { return i >= 4 && i < 7 ? 7 : 5; })));
}

TEST(QMTrack, BecomesStereoWithItsFirstSound) {
    const auto undo = std::make_shared<QMUndoManager>(std::make_shared<QMAccessController>());
    const auto track = trackOf(QMSoundData(QMSoundQuality(44100, 2, 1)));
    track->setUndoManager(undo);
    const QMSoundData data = soundOf(2, 100, [](int64_t i, int channel) { return i * (channel + 1); });
    track->metadata()->setValue("type", 4);
    undo->breakGroup();
    ASSERT_TRUE(track->paste({data}));
    EXPECT_EQ(samplesOf(*track), samplesOf(data));
    EXPECT_EQ(track->metadata()->value("type"), 1);
    undo->undo();
    EXPECT_EQ(track->sound()->quality().channels(), 1);
    EXPECT_EQ(track->metadata()->value("type"), 4);
}

TEST(QMTrack, KeepsClipsApartInAnotherQuality) {
    const auto track = twoClips(steadyTrack(10'000)->sound()->data(), 0);
    track->volumes()->replaceVolumesWith({{0, 0.2F}, {4999, 0.2F}, {5000, 0.9F}, {9999, 0.9F}});
    track->setOffset(441);
    const QMSoundQuality half(22050, 4, 1);
    const auto touching = track->convertToQuality(half, nullptr);
    ASSERT_TRUE(touching);
    EXPECT_EQ((*touching)->offset(), 221);
    EXPECT_EQ((*touching)->volumes()->volumes(),
              (QMVolumeList::Points{{0, 0.2F}, {2499, 0.2F}, {2500, 0.9F}, {4999, 0.9F}}));

    track->resizeGap(track->gaps().front(), 1000);
    const auto apart = track->convertToQuality(half, nullptr);
    ASSERT_TRUE(apart);
    EXPECT_EQ((*apart)->gaps(), (std::vector<QMGap>{{2500, 500}}));
    std::vector<float> samples(5'500);
    (*apart)->sound()->data().read(samples.data(), 0, 5'500);
    for (size_t i = 2500; i < 3000; i++)
        ASSERT_EQ(samples[i], 0) << i;

    (*apart)->volumes()->addVolume({1000, 0});
    EXPECT_FLOAT_EQ(track->volumes()->volumeAt(2000), 0.2F);
    const auto twin = track->duplicateTrack();
    twin->volumes()->addVolume({2000, 0});
    EXPECT_FLOAT_EQ(track->volumes()->volumeAt(2000), 0.2F);
}

namespace {

/// Markers that follow the edits of a track, like those of a document.
class Followers {
public:
    static std::shared_ptr<Followers> of(const std::shared_ptr<QMTrack> &track,
                                         const QMMarkerList::Markers &all) {
        const auto followers = std::make_shared<Followers>();
        followers->list = std::make_shared<QMMarkerList>(all);
        followers->list->setUndoManager(track->undoManager());
        platform::Notifications::observe(followers, QMTrack::Swapped, track, &Followers::follow);
        return followers;
    }

    std::shared_ptr<QMMarkerList> list;

private:
    void follow(const platform::Notice &notice) {
        notice.details.value<QMTrackEdit>().moveMarkers(*list, true);
    }
};

} // namespace

TEST(QMTrack, TellsMarkersWhereTheirSoundIs) {
    const QMSoundData data = soundOf(1, 10'000, [](int64_t i, int) { return i + 1; });
    const QMTrackPiece piece{data.part(0, 700)};
    const struct {
        const char *what;
        double smart;
        QMSoundSelection selection;
        std::function<void(QMTrack &)> edit;
    } cases[] = {
        {"a gap grows", 0, {100, 300}, [](QMTrack &track) { track.clear(); }},
        {"a gap is used up", 0, {100, 100}, [&](QMTrack &track) { EXPECT_TRUE(track.paste(piece)); }},
        {"before all", 0, {-900, -900}, [&](QMTrack &track) { EXPECT_TRUE(track.paste(piece)); }},
        {"the track begins later", 0, {0, 5000}, [](QMTrack &track) { track.clear(); }},
        {"crop", 0, {3500, 8500}, [](QMTrack &track) { track.crop(); }},
        {"split", 20, {2000, 2000}, [](QMTrack &track) { track.splitClip(); }},
    };
    for (const auto &[what, smart, selection, edit] : cases) {
        const auto track = twoClips(data, 500);
        track->setOffset(3000);
        const auto markers = Followers::of(track, {{"4001", 7000, 0}, {"7001", 10'500, 0}});
        setSmartEdits(smart);
        track->sound()->setSelection(selection);
        edit(*track);
        const std::vector<int16_t> samples = samplesOf(*track);
        EXPECT_FALSE(markers->list->markers().empty()) << what;
        for (const QMMarker &marker : markers->list->markers())
            EXPECT_EQ(samples.at(size_t(marker.position - track->offset())), marker.name.toInt()) << what;
    }
}

TEST(QMTrack, MovesSavedSelectionsWithTheirSound) {
    const QMSoundData data = soundOf(1, 10'000, [](int64_t i, int) { return i + 1; });
    const QMTrackPiece piece{data.part(0, 700)};
    const struct {
        const char *what;
        std::vector<int64_t> starts; ///< starts of saved selections in the first and second clip
        std::function<void(QMTrack &)> edit;
    } cases[] = {
        {"a gap grows", {3000, 8000}, [](QMTrack &track) { EXPECT_TRUE(track.clear({100, 300})); }},
        {"a gap is used up",
         {3000, 8000},
         [&](QMTrack &track) { EXPECT_TRUE(track.paste({100, 100}, piece, nullptr)); }},
        {"before all",
         {3000, 8000},
         [&](QMTrack &track) { EXPECT_TRUE(track.paste({-900, -900}, piece, nullptr)); }},
        {"the track begins later", {8000}, [](QMTrack &track) { EXPECT_TRUE(track.clear({0, 5000})); }},
    };
    for (const auto &[what, starts, edit] : cases) {
        const auto track = twoClips(data, 500);
        const auto undo = std::make_shared<QMUndoManager>(track->accessController());
        track->setUndoManager(undo);
        for (const int64_t start : starts) {
            const auto numberAt = [&](int64_t place) { return samplesOf(*track).at(size_t(place)); };
            const int16_t number = numberAt(start);
            track->sound()->setSelection({start, start + 100});
            const auto saved = track->sound()->saveSelection();
            edit(*track);
            undo->breakGroup();
            EXPECT_EQ(numberAt(track->sound()->restoreSelection(saved).start()), number) << what;
            EXPECT_TRUE(undo->undo());
            EXPECT_EQ(track->sound()->restoreSelection(saved), QMSoundSelection(start, start + 100)) << what;
        }
    }
}

/// Replaces a range by one of another length, as effects do. The clips in the range stay, unless only some
/// channels change.
static void stretch(QMTrack &track, const QMSoundSelection &range, int64_t newLength) {
    if (range.isEmpty())
        return;
    const int all = track.sound()->quality().channels(), some = range.numberSelected(all);
    const int64_t extra = newLength % 2 == 0 ? 0 : 400;
    QMTrackPiece piece{soundOf(some, newLength + 2 * extra, [](auto...) { return 5000; }), extra, extra};
    if (some == all)
        piece.gaps =
            scaledGaps(track.content().gapsIn(range), double(newLength) / double(range.length()), newLength);
    piece.sameSound = true;
    EXPECT_TRUE(track.replace(range, piece, "Stretch"));
}

TEST(QMTrack, GivesBackEveryStateByUndo) {
    std::mt19937 random(5);
    const auto undo = std::make_shared<QMUndoManager>(std::make_shared<QMAccessController>());
    const auto track =
        trackOf(soundOf(2, 9'000, [&](int64_t, int) { return int(random() % 20'000) - 10'000; }));
    track->setUndoManager(undo);

    struct State {
        std::vector<int16_t> samples;
        QVariantMap metadata;
        std::vector<QMVolumeList::Points> envelopes;
        int64_t offset;
        QMMarkerList::Markers markers;
        bool operator==(const State &) const = default;
    };
    const auto markers = Followers::of(track, {{"a", 500, 0}, {"b", 4000, 1}, {"c", 8000, 2}});
    const auto state = [&] {
        State state{
            samplesOf(*track), track->metadata()->objects(), {}, track->offset(), markers->list->markers()};
        for (const auto &envelope : track->envelopes())
            state.envelopes.push_back(envelope->volumes());
        return state;
    };

    struct Step {
        State before, after;
        std::optional<QMSoundSelection> selection = {}; ///< before a step that changes the sound
    };
    std::vector<Step> steps;
    QMTrackPiece piece = track->copy();
    while (steps.size() < 100) {
        setSmartEdits(random() % 2 ? 20 : 0);
        const int64_t start = int64_t(random() % size_t(track->sound()->length() + 2000)) - 500;
        track->sound()->setSelection(
            {start, start + int64_t(random() % 1500), uint16_t(random() % 4 ? 0xFFFF : 1 + random() % 2)});
        undo->breakGroup();
        const State before = state();
        const qint64 undoState = undo->state();
        const std::vector<QMGap> gaps = track->gaps();
        const QMSoundSelection selection = track->sound()->selection();
        switch (random() % 15) {
        case 0:
            piece = track->copy();
            continue;
        case 1:
            track->clear();
            break;
        case 2:
            track->silence();
            break;
        case 3:
            track->splitClip();
            break;
        case 4:
            if (!gaps.empty())
                track->mergeClips(gaps[random() % gaps.size()]);
            break;
        case 5:
            if (!gaps.empty())
                track->resizeGap(gaps[random() % gaps.size()], int64_t(random() % 900));
            break;
        case 6:
            track->volumes()->addVolume({int64_t(random() % 9000), float(random() % 100) / 100});
            break;
        case 7:
            track->setName(QString::number(random() % 100));
            break;
        case 8:
            track->changeOffset(int64_t(random() % 5000));
            break;
        case 9:
            if (selection.within(track->sound()->length()).length() > 1000)
                track->crop();
            break;
        case 10:
        case 11:
            stretch(
                *track,
                selection.within(track->sound()->length()).forChannels(track->sound()->quality().channels()),
                int64_t(random() % 2500));
            break;
        default:
            ASSERT_TRUE(track->paste(piece));
        }
        undo->breakGroup();
        if (undo->state() == undoState)
            continue; // the edit had nothing to change
        steps.push_back({before, state()});
        if (steps.back().before.samples != steps.back().after.samples)
            steps.back().selection = selection;
        // An empty track takes over the channels of a pasted piece.
        const int channels = track->sound()->quality().channels();
        for (const QMGap &gap : track->gaps())
            for (int64_t i = gap.position * channels; i < gap.end() * channels; i++)
                ASSERT_EQ(steps.back().after.samples[size_t(i)], 0) << steps.size();
    }
    for (size_t i = steps.size(); i-- > 0;) {
        ASSERT_TRUE(undo->undo());
        ASSERT_TRUE(state() == steps[i].before) << i;
        ASSERT_EQ(track->sound()->selection(), steps[i].selection.value_or(track->sound()->selection())) << i;
    }
    for (const Step &step : steps) {
        ASSERT_TRUE(undo->redo());
        ASSERT_TRUE(state() == step.after);
    }
}
