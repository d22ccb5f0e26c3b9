#include "framework/effects/ApplyToTrack.h"

#include "framework/model/QMTrackPiece.h"
#include "framework/services/QMAccessController.h"
#include "framework/services/QMTaskController.h"
#include "framework/services/QMUndoManager.h"
#include "framework/sources/QMFloatTransformer.h"
#include "framework/sources/QMSoundGenerator.h"
#include "platform/base/Errors.h"
#include "tests/support/Samples.h"
#include "tests/support/SmartEdits.h"

#include <atomic>
#include <gmock/gmock.h>
#include <numeric>
#include <random>

using platform::AudioBuffers;
using platform::StreamDescription;
using testing::Each;
using testing::ElementsAre;

static platform::Result<> apply(const std::shared_ptr<QMEffectSource> &source, QMTrack &track,
                                const QMSoundSelection &range, QMSeams seams = QMSeams::Smart) {
    return applyToTrack(*source, track, range, *QMTaskController::taskWithName(""), seams);
}

/// Returns a track in which each sample has the number of its frame.
static std::shared_ptr<QMTrack> counting(int frames) {
    std::vector<int16_t> samples(size_t(frames), 0);
    std::iota(samples.begin(), samples.end(), int16_t(0));
    return trackOf(dataOf(samples));
}

static std::vector<int16_t> part(const QMTrack &track, int64_t from, int64_t to) {
    return samplesOf(track.sound()->data().part(from, to));
}

namespace {

/// Plays the first channel backwards.
class Backwards : public QMFloatTransformer {
public:
    bool reverses() const override { return true; }
    void start() override {
        QMFloatTransformer::start();
        _samples.resize(size_t(approximateFrames()));
        const AudioBuffers all(_samples.data(), approximateFrames() * int64_t(sizeof(float)), 1);
        EXPECT_EQ(input().retrieveAll(all, approximateFrames()), approximateFrames());
    }
    bool retrieveData(const AudioBuffers &buffers, int64_t &frames) override {
        frames = std::min(frames, int64_t(_samples.size()));
        std::reverse_copy(_samples.end() - frames, _samples.end(), buffers.samples<float>(0));
        _samples.resize(_samples.size() - size_t(frames));
        return frames > 0;
    }
    void transformData(const AudioBuffers &, int64_t &) override {}

private:
    std::vector<float> _samples;
};

/// Adds the sound once more, late by a number of frames.
class Delay : public QMFloatTransformer {
public:
    explicit Delay(int64_t frames) : _frames(frames) {}
    int64_t context(double) const override { return _frames; }
    void start() override {
        QMFloatTransformer::start();
        forget();
    }
    void forget() { _before.assign(size_t(_frames), 0); }
    void transformData(const AudioBuffers &buffers, int64_t &frames) override {
        auto *samples = buffers.samples<float>(0);
        _before.insert(_before.end(), samples, samples + frames);
        for (int64_t i = 0; i < frames; i++)
            samples[i] += _before[size_t(i)];
        _before.erase(_before.begin(), _before.begin() + frames);
    }

private:
    const int64_t _frames;
    std::vector<float> _before;
};

/// The same delay for parts that are worked on at the same time and may begin anywhere.
class DelayInParts : public Delay {
public:
    explicit DelayInParts(int64_t frames, std::atomic<int> &parts) : Delay(frames), _parts(parts) {}
    std::shared_ptr<QMEffectSource> another() const override {
        return std::make_shared<DelayInParts>(int64_t(context(0)), _parts);
    }
    void jumpTo(int64_t position) override {
        ++_parts;
        QMFloatTransformer::jumpTo(position);
        forget();
    }

private:
    std::atomic<int> &_parts;
};

class Louder : public QMFloatTransformer {
public:
    void transformData(const AudioBuffers &buffers, int64_t &frames) override {
        for (int64_t i = 0; i < frames; i++)
            buffers.samples<float>(0)[i] *= 2;
    }
};

/// Takes only stereo, and silences the right channel.
class LeftOnly : public QMFloatTransformer {
public:
    StreamDescription closestFormatTo(const StreamDescription &format) const override {
        return StreamDescription::native(format.rate, 2);
    }
    void transformData(const AudioBuffers &buffers, int64_t &frames) override {
        ASSERT_EQ(buffers.count(), 2);
        std::fill_n(buffers.samples<float>(1), frames, 0.0F);
    }
};

/// Fails after its first block.
class Breaking : public QMFloatTransformer {
public:
    void transformData(const AudioBuffers &, int64_t &frames) override {
        if (_blocks++ > 0)
            frames = 0;
    }
    std::optional<platform::Error> error() const override {
        return _blocks > 1 ? std::optional(platform::errorWithText("It broke.")) : std::nullopt;
    }

private:
    int _blocks = 0;
};

class BreakingInParts : public Breaking {
public:
    std::shared_ptr<QMEffectSource> another() const override { return std::make_shared<BreakingInParts>(); }
};

class Tone : public QMSoundGenerator {
public:
    using QMSoundGenerator::QMSoundGenerator;

protected:
    void generate(float *samples, int channels, int64_t frames) override {
        std::fill_n(samples, frames * channels, 0.5F);
    }
};

} // namespace

/// A selection of the right channel may be left over from a stereo track.
TEST(ApplyToTrack, ChangesAMonoTrackWhateverChannelIsSelected) {
    setSmartEdits(0);
    const auto track = trackOf(dataOf(std::vector<int16_t>(10, 7)));
    for (const QMSoundSelection &range : {QMSoundSelection(2, 4, 0b10), QMSoundSelection(6, 8, 0b10)})
        ASSERT_TRUE(apply(std::make_shared<QMSoundGenerator>(2), *track, range));
    EXPECT_THAT(samplesOf(*track), ElementsAre(7, 7, 0, 0, 7, 7, 0, 0, 7, 7));
}

/// Close to the end of a clip, the margins for fades differ in length, and reversing swaps them.
TEST(ApplyToTrack, ReversesExactlyNearTheEndsOfAClip) {
    setSmartEdits(20); // 441 frames on each side
    for (const int64_t start : {0, 100, 1900, 2000}) {
        const int64_t end = start + 2000;
        const auto reversed = [&](QMSeams seams) {
            const auto track = counting(4000);
            EXPECT_TRUE(apply(std::make_shared<Backwards>(), *track, {start, end}, seams));
            return samplesOf(*track);
        };
        const std::vector<int16_t> smart = reversed(QMSeams::Smart), hard = reversed(QMSeams::Hard);
        ASSERT_EQ(smart.size(), 4000U);
        for (int64_t i = 0; i < 4000; i++) {
            const int64_t expected = i < start || i >= end ? i : start + end - 1 - i;
            ASSERT_EQ(hard[size_t(i)], expected) << start;
            if (std::min(std::abs(i - start), std::abs(i - end)) > 441) // outside of the fades
                ASSERT_EQ(smart[size_t(i)], expected) << start;
            if (i > 0)
                ASSERT_LT(std::abs(smart[size_t(i)] - smart[size_t(i - 1)]), 150) << start;
        }
    }
}

/// So nothing is lost when the user reverses it again.
TEST(ApplyToTrack, ReversesAWholeSoundWithoutFades) {
    setSmartEdits(20);
    const auto track = trackOf(dataOf(std::vector<int16_t>(4000, 9000)));
    ASSERT_TRUE(apply(std::make_shared<Backwards>(), *track, {0, 4000}));
    EXPECT_THAT(samplesOf(*track), Each(9000));
}

/// The selection begins and ends exactly at a hit, which follows a pause.
TEST(ApplyToTrack, ChangesNoOtherHit) {
    setSmartEdits(20);
    const auto hits = [] {
        std::vector<int16_t> samples(9000);
        for (size_t i = 0; i < samples.size(); i++)
            samples[i] = i % 3000 < 1500 ? int16_t(5000 + i / 3000 * 1000) : int16_t(0);
        return trackOf(dataOf(samples));
    };
    const std::pair<std::shared_ptr<QMEffectSource>, int16_t> effects[] = {
        {std::make_shared<Louder>(), 12'000},
        {std::make_shared<Delay>(1500), 6000}}; // which fills the pauses
    for (const auto &[effect, level] : effects) {
        const auto track = hits();
        ASSERT_TRUE(apply(effect, *track, {3000, 6000}));
        EXPECT_EQ(part(*track, 0, 3000), part(*hits(), 0, 3000));
        EXPECT_THAT(part(*track, 3000, 4500), Each(level));
        EXPECT_EQ(part(*track, 6000, 9000), part(*hits(), 6000, 9000));
    }
    const auto track = hits();
    ASSERT_TRUE(apply(std::make_shared<Backwards>(), *track, {3000, 6000}));
    EXPECT_EQ(part(*track, 0, 3000), part(*hits(), 0, 3000));
    EXPECT_THAT(part(*track, 4500, 5500), Each(6000));
    EXPECT_EQ(part(*track, 6500, 9000), part(*hits(), 6500, 9000));
}

TEST(ApplyToTrack, ReversesClipsWithTheGapsBetweenThem) {
    setSmartEdits(0);
    const auto track = counting(1000);
    track->splitClip({600, 600});
    track->resizeGap(track->gaps().front(), 200);
    ASSERT_TRUE(apply(std::make_shared<Backwards>(), *track, {0, 1200}));
    EXPECT_THAT(track->gaps(), ElementsAre(QMGap{400, 200}));
    EXPECT_THAT(part(*track, 0, 3), ElementsAre(999, 998, 997));
    EXPECT_THAT(part(*track, 398, 602), testing::Contains(0).Times(200));
    EXPECT_THAT(part(*track, 600, 603), ElementsAre(599, 598, 597));
}

TEST(ApplyToTrack, LetsAnEffectHearWhatLiesAroundItsRange) {
    for (const double smart : {0.0, 20.0}) {
        setSmartEdits(0);
        const auto track = counting(3000);
        track->splitClip({1000, 1000});
        setSmartEdits(smart);
        ASSERT_TRUE(apply(std::make_shared<Delay>(50), *track, {30, 200}, QMSeams::Hard));
        EXPECT_THAT(part(*track, 29, 32), ElementsAre(29, 30, 31)) << "silence lies before the track";
        ASSERT_TRUE(apply(std::make_shared<Delay>(50), *track, {1030, 1200}, QMSeams::Hard));
        EXPECT_THAT(part(*track, 1029, 1031), ElementsAre(1029, 1030 + 980)) << "nobody hears a split";
        ASSERT_TRUE(apply(std::make_shared<Delay>(50), *track, {2000, 2100}, QMSeams::Hard));
        EXPECT_THAT(part(*track, 1999, 2001), ElementsAre(1999, 2000 + 1950));
        EXPECT_THAT(part(*track, 2099, 2101), ElementsAre(2099 + 2049, 2100));
    }
}

TEST(ApplyToTrack, MakesTheSameOfALongRangeInParts) {
    std::minstd_rand random;
    std::vector<int16_t> samples(3'300'000);
    std::ranges::generate(samples, [&] { return int16_t(random() % 10'000); });
    std::atomic<int> parts = 0;
    const auto changed = [&](const std::shared_ptr<QMEffectSource> &effect) {
        const auto track = trackOf(dataOf(samples));
        EXPECT_TRUE(apply(effect, *track, {1000, 3'299'000}));
        return samplesOf(*track);
    };
    for (const double smart : {0.0, 20.0}) {
        setSmartEdits(smart);
        parts = 0;
        EXPECT_TRUE(changed(std::make_shared<Delay>(5000)) ==
                    changed(std::make_shared<DelayInParts>(5000, parts)));
        EXPECT_EQ(parts, 4);
    }
}

TEST(ApplyToTrack, PutsGeneratedSoundWhereNothingIsSelected) {
    const int16_t loud = 16'384;
    for (const double smart : {0.0, 20.0}) {
        setSmartEdits(smart);
        const auto track = trackOf(steady(0, 10'000));
        ASSERT_TRUE(apply(std::make_shared<Tone>(5000), *track, {3000, 3000}));
        EXPECT_EQ(track->sound()->length(), 15'000);
        EXPECT_THAT(part(*track, 3441, 7559), Each(loud));
        EXPECT_THAT(part(*track, 8441, 15'000), Each(0));

        for (const int channels : {1, 2}) {
            const auto empty = trackOf(steady(0, 0, channels));
            ASSERT_TRUE(apply(std::make_shared<Tone>(5000), *empty, {0, 0, 0b01}));
            EXPECT_EQ(empty->sound()->quality().channels(), channels);
            EXPECT_THAT(samplesOf(*empty), testing::AllOf(testing::SizeIs(5000 * channels), Each(loud)));
        }
    }
}

TEST(ApplyToTrack, MixesAnEffectForStereoIntoAMonoTrack) {
    setSmartEdits(0);
    const auto track = trackOf(steady(1000, 100));
    ASSERT_TRUE(apply(std::make_shared<LeftOnly>(), *track, {0, 50}));
    EXPECT_THAT(part(*track, 0, 50), Each(500));
    EXPECT_THAT(part(*track, 50, 100), Each(1000));
}

TEST(ApplyToTrack, ChangesNothingWhenASourceFailsOrTheUserCancels) {
    const auto track = trackOf(steady(1000, 2'200'000, 2));
    const auto undo = std::make_shared<QMUndoManager>(track->accessController());
    track->setUndoManager(undo);
    const QMSoundData before = track->sound()->data();
    std::atomic<int> parts = 0;
    const std::pair<std::shared_ptr<QMEffectSource>, std::shared_ptr<QMEffectSource>> effects[] = {
        {std::make_shared<Breaking>(), std::make_shared<Delay>(0)},
        {std::make_shared<BreakingInParts>(), std::make_shared<DelayInParts>(0, parts)}};
    for (const auto &[breaking, working] : effects) {
        for (const uint16_t channels : {0b11, 0b01}) {
            const QMSoundSelection range(0, 2'100'000, channels);
            const auto failed = apply(breaking, *track, range);
            ASSERT_FALSE(failed);
            EXPECT_EQ(failed.error().text, "It broke.");

            const auto task = QMTaskController::taskWithName("");
            task->cancel();
            const auto cancelled = applyToTrack(*working, *track, range, *task);
            ASSERT_FALSE(cancelled);
            EXPECT_TRUE(cancelled.error().isCancelled());
        }
    }
    EXPECT_FALSE(undo->canUndo());
    EXPECT_EQ(samplesOf(*track), samplesOf(before));
}
