#include "app/recording/LengthLabel.h"
#include "framework/inputs/QMSoundSourceFactory.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "tests/app/recording/RecorderTest.h"

#include <gmock/gmock.h>

using namespace testing;

/// Frames that a fake device delivers at once. They are recorded when the turn begins, so some have yet to
/// sound.
static constexpr double Turn = 512;

TEST_F(Recorder, EachTakeHasTheVeryFramesBetweenStartAndStop) {
    ASSERT_TRUE(recorder.startRunning());
    run(1);
    const auto first = record(3);
    run(2);
    const auto second = record(2);

    EXPECT_NEAR(double(first->length()), 3 * 48000, Turn);
    EXPECT_NEAR(double(second->length()), 2 * 48000, Turn);
    const int64_t begin = beginOf(*first);
    EXPECT_GT(begin, 0);
    EXPECT_NEAR(double(beginOf(*second) - begin), 5.1 * 48000, Turn);
}

TEST_F(Recorder, ATakeBeginsBeforeItWasAskedFor) {
    ASSERT_TRUE(recorder.startRunning());
    run(8);
    const int64_t withoutLead = beginOf(*record(1));
    run(6.9);
    recorder.setDumpLength(2);
    const auto take = record(1);
    EXPECT_NEAR(double(take->length()), 3 * 48000, Turn);
    EXPECT_NEAR(double(beginOf(*take) - withoutLead), 6 * 48000, Turn);

    run(1);
    EXPECT_NEAR(double(record(1)->length()), 2.1 * 48000, Turn)
        << "what belongs to the last take doesn't come again";
}

TEST_F(Recorder, LeavesOutWhatSoundsWhileItIsPaused) {
    ASSERT_TRUE(recorder.startRunning());
    run(1);
    recorder.startRecording();
    recorder.togglePause();
    run(1);
    recorder.togglePause();
    run(1);
    EXPECT_NEAR(double(recorder.currentLength()), 48000, Turn);
    recorder.togglePause();
    run(1);
    const int64_t length = recorder.currentLength();
    EXPECT_NEAR(double(length), 48000, 2 * Turn);
    EXPECT_EQ(stop()->length(), length);
}

TEST_F(Recorder, MakesATrackOfEachPairOfSpeakers) {
    devices.plugIn({.id = "surround",
                    .name = "Surround",
                    .inputs = {"FL", "FR", "FC", "LFE", "RL", "RR"},
                    .rate = 48000,
                    .rates = {48000}});
    devices.setSound("surround", [](int channel, int64_t) { return float(channel + 1) / 100; });
    devices.makeDefault("surround");
    recorder.setConfiguration(QMRecorderSource::Surround);
    ASSERT_TRUE(recorder.startRunning());
    run(1);
    std::vector<std::vector<int>> tracks; // the type of each track, then a sample of each of its channels
    for (const auto &track : record(1)->tracks()) {
        std::vector<int> values = {track->type()};
        for (int channel = 0; channel < track->sound()->quality().channels(); channel++)
            values.push_back(int(std::lround(track->sound()->data().peak(channel, 0, 24000).high * 100)));
        tracks.push_back(values);
    }
    EXPECT_THAT(tracks, ElementsAre(std::vector{0, 1, 2}, std::vector{1, 5, 6}, std::vector{6, 3},
                                    std::vector{7, 4}));
}

TEST_F(Recorder, BeginsWithSoundAndEndsWithSilence) {
    // The sound is loud from the third second to the fifth.
    devices.setSound("microphone", [](int, int64_t frame) {
        return frame > 3 * 48000 && frame < 5 * 48000 ? noise(0, frame) : 0.001F;
    });
    ASSERT_TRUE(recorder.startRunning());
    recorder.setDumpLength(0.5);
    recorder.startRecording({.startPeak = 0.1F, .silentPeak = 0.01F, .silence = 1});
    run(2.5);
    EXPECT_TRUE(recorder.isWaiting());
    run(1);
    EXPECT_TRUE(comesTrue([&] { return recorder.isRecording(); }));
    run(4);
    EXPECT_TRUE(comesTrue([&] { return !recorder.isRecording(); }));
    EXPECT_NEAR(double(recorder.take()->length()), 3.5 * 48000, 4096);
}

TEST_F(Recorder, SilenceBeforeATakeDoesNotEndIt) {
    devices.setSound("microphone",
                     [](int, int64_t frame) { return frame > 6 * 48000 ? noise(0, frame) : 0.001F; });
    ASSERT_TRUE(recorder.startRunning());
    recorder.setDumpLength(3);
    recorder.startRecording({.startPeak = 0.1F, .silentPeak = 0.01F, .silence = 1});
    run(8);
    EXPECT_TRUE(comesTrue([&] { return recorder.isRecording(); }));
    EXPECT_NEAR(double(stop()->length()), 5.1 * 48000, 4096);
}

TEST_F(Recorder, KeepsItsTimeAndTellsWhenTheMachineWasTooBusy) {
    ASSERT_TRUE(recorder.startRunning());
    run(1);
    recorder.startRecording();
    run(1);
    devices.stall(0.02);
    run(1);
    EXPECT_EQ(recorder.lostSeconds(), 0.1) << "nobody is told of 0.0 s";
    devices.stall(1.5);
    run(1);
    EXPECT_NEAR(recorder.lostSeconds(), 1.6, 0.01);
    EXPECT_NEAR(double(stop()->length()), 4.52 * 48000, Turn);
    EXPECT_NEAR(recorder.lostSeconds(), 1.6, 0.01) << "of the last take";
}

TEST_F(Recorder, GoesOnWithADeviceThatWasGone) {
    ASSERT_TRUE(recorder.startRunning());
    run(1);
    recorder.startRecording();
    run(1);
    devices.unplug("microphone");
    run(2);
    EXPECT_TRUE(comesTrue([&] { return recorder.take()->length() >= 48000 - Turn; }));
    EXPECT_NEAR(double(recorder.currentLength()), 48000, Turn) << "what didn't come has no length";
    EXPECT_TRUE(recorder.source()->problem());
    const auto take = stop();
    const int64_t length = take->length();
    EXPECT_NEAR(double(length), 48000, Turn);

    devices.plugIn(
        {.id = "microphone", .name = "Microphone", .inputs = {"FL", "FR"}, .rate = 48000, .rates = {48000}});
    run(1);
    EXPECT_NEAR(double(record(1)->length()), 48000, Turn);
    EXPECT_EQ(take->length(), length);
}

TEST_F(Recorder, ATakeBeginsInTheMiddleOfAGap) {
    const platform::AudioDevice microphone = devices.list().front();
    ASSERT_TRUE(recorder.startRunning());
    run(1);
    devices.unplug(microphone.id);
    run(3);
    EXPECT_TRUE(comesTrue([&] { return recorder.isStuck(); }));
    recorder.startRecording();
    std::this_thread::sleep_for(std::chrono::milliseconds(400)); // the recorder looks for frames meanwhile
    run(1);
    devices.plugIn(microphone);
    run(1);
    EXPECT_TRUE(comesTrue([&] { return recorder.lostSeconds() <= 1; }));
    EXPECT_NEAR(double(stop()->length()), 2 * 48000, 2 * Turn);
}

TEST_F(Recorder, DoesNotLookAsIfItRecordedWithoutAnInput) {
    const platform::AudioDevice microphone = devices.list().front();
    devices.unplug(microphone.id);
    EXPECT_FALSE(recorder.startRunning());
    LengthLabel figures;
    figures.follow(&recorder);
    figures.resize(figures.sizeHint());
    const auto areRed = [&] {
        const QColor colour =
            figures.grab().toImage().scaled(1, 1, {}, Qt::SmoothTransformation).pixelColor(0, 0);
        return colour.red() > colour.blue() + 10;
    };
    recorder.startRecording();
    run(0.5);
    EXPECT_TRUE(comesTrue([&] { return !areRed(); }));
    EXPECT_NE(recorder.trouble(), "");
    devices.plugIn(microphone);
    run(1);
    EXPECT_TRUE(comesTrue([&] { return areRed(); }));
    EXPECT_NEAR(double(stop()->length()), 48000, 2 * Turn);
}

TEST_F(Recorder, NothingCanBeChangedWhileItRecords) {
    ASSERT_TRUE(recorder.startRunning());
    run(1);
    recorder.startRecording();
    run(1);
    EXPECT_FALSE(recorder.setQuality({96000, 3, 2}));
    EXPECT_FALSE(recorder.setConfiguration(QMRecorderSource::Mono));
    const auto take = stop();
    EXPECT_TRUE(recorder.setQuality({96000, 3, 2}));
    run(1);
    EXPECT_NEAR(double(record(1)->length()), 96000, 2 * Turn);
    EXPECT_NEAR(double(take->length()), 48000, Turn);
}

TEST_F(Recorder, TitlesOfAStreamBecomeMarkers) {
    const auto tell = [&](const QString &title, bool isEvent = false) {
        const QMRecorderSource::Title told{title, devices.now(), isEvent};
        platform::Notifications::post(QMRecorderSource::TitleChanged, recorder.source(),
                                      QVariant::fromValue(told));
    };
    ASSERT_TRUE(recorder.startRunning());
    run(1);
    tell("Verse 1");
    run(1);
    tell("Connection interrupted", true);
    recorder.startRecording();
    run(1);
    tell("Verse 2");
    const auto take = stop();
    const QMMarkerList markers(take->markers());
    ASSERT_EQ(markers.markers().size(), 2);
    EXPECT_EQ(markers.markers()[0], (QMMarker{"Verse 1", 0}));
    EXPECT_EQ(markers.markers()[1].name, "Verse 2");
    EXPECT_NEAR(double(markers.markers()[1].position), 48000, Turn);
}
