/*
 * Checks where playback of a document begins, how it reacts to selections made while it runs, and
 * where the play head rests afterwards. The fixture plays a ten second ramp on fake devices, so
 * the value of a played sample tells its position in the sound. Tests select a range, start
 * playback, let the devices run up to a given time and then compare the play head or the recorded
 * samples.
 */
#include "app/document/QMDocumentPlayback.h"

#include "app/document/QMSoundDocument.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/Playing.h"

#include <gtest/gtest.h>

using platform::Notifications;
using platform::UserDefaults;

namespace {

constexpr int64_t Length = 480'000; // ten seconds

struct DocumentPlayback : testing::Test {
    ~DocumentPlayback() override {
        // Stopping happens while the devices run, and before the document that owns the playback
        // is closed. The settings are reset last, so that a test that changed them doesn't affect
        // the next one.
        devices.runWhile([&] { playback.stop(); });
        document->close();
        for (const char *key : {"QMEmptySelectionPlayback", "QMFullSelectionPlayback"})
            UserDefaults::standard().setValue(key, {});
    }

    /// Selects a range with the notifications that a drag with the mouse sends.
    void select(int64_t start, int64_t end) const {
        const auto sound = document->currentTrack()->sound();
        Notifications::post(QMSound::SelectingStarted, sound);
        sound->setSelection({start, end});
        Notifications::post(QMSound::SelectingStopped, sound);
    }
    /// Lets playback go on until it has lasted for so many seconds in all.
    void playTo(double seconds) {
        // The time is a total, not a step: after 24,000 played frames, playTo(1) runs the devices
        // for another 0.5 seconds.
        run(devices, *playback.player(), seconds - double(devices.played("speaker", 0).size()) / 48000);
    }
    /// Returns whether playback left out or repeated nothing after it was faded in.
    bool playedWithoutAJump() {
        // The ramp rises by 1/Length per frame, so a step times Length is about 1. A repeated
        // frame gives 0 and a skipped one gives 2, and both miss 1 by more than 0.5. Silent
        // samples are passed over, and the first 1000 frames are left out because the fade makes
        // their steps differ.
        const std::vector<float> &played = devices.played("speaker", 0);
        for (size_t i = 1000; i < played.size(); i++)
            if (played[i] != 0 && std::abs(double(played[i] - played[i - 1]) * Length - 1) > 0.5)
                return false;
        return true;
    }

    FakeDevices devices;
    const std::shared_ptr<QMSoundDocument> document = QMSoundDocument::documentFromTracks({ramp(Length)});
    QMDocumentPlayback &playback = document->playback();
};

TEST_F(DocumentPlayback, BeginsAtThePlayHeadWhichFollowsTheInsertionPoint) {
    const struct {
        const char *what;
        int64_t start, end;
        int64_t head; ///< where the user puts the play head; -1: nowhere
        int64_t begins;
        const char *setting = nullptr;
        int value = 0;
    } cases[] = {
        {"insertion point", 240'000, 240'000, -1, 240'000},
        {"play head before it", 240'000, 240'000, 96'000, 96'000},
        {"play head behind it", 240'000, 240'000, 300'000, 300'000},
        {"insertion point at the end", Length, Length, -1, 0},
        {"play head at the end", 240'000, 240'000, Length, 0},
        {"selection", 100'000, 200'000, -1, 100'000},
        {"play head in it", 100'000, 200'000, 150'000, 150'000},
        {"play head outside", 100'000, 200'000, 300'000, 100'000},
        {"always from the start", 240'000, 240'000, -1, 0, "QMEmptySelectionPlayback", 0},
        {"all, with a selection", 100'000, 200'000, -1, 0, "QMFullSelectionPlayback", 1},
    };
    for (const auto &each : cases) {
        if (each.setting)
            UserDefaults::standard().setValue(each.setting, each.value);
        select(each.start, each.end);
        // The play head is set after selecting, since a selection moves it to the insertion point.
        if (each.head >= 0)
            playback.controller().setPlayerPos(each.head);
        playback.play();
        EXPECT_EQ(playback.position(), each.begins) << each.what;
        devices.runWhile([&] { playback.stop(); });
        // The cases share one document and one set of defaults, so a setting must not leak into
        // the next case.
        if (each.setting)
            UserDefaults::standard().setValue(each.setting, {});
    }
}

TEST_F(DocumentPlayback, GoesOnWhateverTheUserSelectsMeanwhile) {
    select(48'000, 48'000);
    playback.play();
    playTo(0.5);
    select(1000, 1000);
    playTo(1);
    select(200'000, 200'000);
    playTo(1.5);
    // This range has been played already.
    select(10'000, 20'000);
    playTo(2);
    EXPECT_TRUE(playback.isPlaying());
    // After two seconds playback is near 48,000 + 96,000 = 144,000, which lies inside this range,
    // so from now on the end of the range counts.
    select(100'000, 192'000);
    // 2.9 seconds lead to about 187,200, shortly before the end at 192,000. The rest is played
    // while waiting for playback to stop by itself.
    playTo(2.9);
    devices.runWhile([&] { EXPECT_TRUE(comesTrue([&] { return !playback.isPlaying(); })); });
    EXPECT_TRUE(playedWithoutAJump());
    const std::vector<float> &played = devices.played("speaker", 0);
    EXPECT_NEAR(double(*std::ranges::max_element(played)) * Length, 192'000, 500) << "to the end of that";
    // After reaching the end, the play head goes back to the start of the selection.
    EXPECT_EQ(playback.position(), 100'000);
}

TEST_F(DocumentPlayback, RestsWhereItWasStoppedSoThatThisPlaceCanBeEdited) {
    const auto other = ramp(Length);
    document->addTrack(other);
    document->setCurrentTrack(document->tracks()[0]);
    select(48'000, 48'000);
    playback.play();
    playTo(0.5);
    devices.runWhile([&] { playback.stop(); });
    const int64_t stopped = playback.position();
    // Half a second from 48,000 would lead to 72,000; the bound leaves room for frames that are
    // still on their way.
    EXPECT_GT(stopped, 60'000);
    document->setCurrentTrack(other);
    // The place belongs to the document's playback and not to a track, so changing the current
    // track must keep it.
    EXPECT_EQ(playback.position(), stopped);
    platform::perform({.command = "insertionToPlayHead:"}, document.get());
    EXPECT_EQ(other->sound()->selection(), QMSoundSelection(stopped, stopped));

    document->setCurrentTrack(document->tracks()[0]);
    // The play head also moves to a click where the insertion point is already.
    select(48'000, 48'000);
    EXPECT_EQ(playback.position(), 48'000);
}

} // namespace
