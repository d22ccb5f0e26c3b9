#include "app/recording/QMSoundRecordController.h"
#include "app/recording/RecordPanel.h"

#include "app/document/QMDocumentPlayback.h"
#include "app/shell/Documents.h"
#include "app/shell/Plugs.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackPiece.h"
#include "framework/services/QMUndoManager.h"
#include "platform/system/UserDefaults.h"
#include "tests/app/recording/RecordController.h"
#include "tests/framework/inputs/Noise.h"
#include "tests/support/FakeDevices.h"
#include "tests/support/Hands.h"

#include <QLabel>
#include <QPushButton>
#include <QTemporaryDir>
#include <cmath>
#include <gmock/gmock.h>
#include <numbers>
#include <thread>

using namespace testing;

namespace {

constexpr int64_t Second = 48000;

std::vector<int16_t> samplesOf(const QMSoundData &data) {
    std::vector<int16_t> samples(size_t(data.length() * data.quality().channels()));
    data.read(samples.data(), 0, data.length());
    return samples;
}

/// Tests with two seconds of noise in a document, a loudspeaker, and a microphone in front of it.
class IntoDocument : public Test {
protected:
    static constexpr int64_t SpeakerLatency = 300, RoomLatency = 1024;

    IntoDocument() {
        if (QMSoundFormatManager::sharedInstance().allFormats().empty())
            loadPlugs();
        platform::UserDefaults::standard().setValue("QMRecordImmediately", 0);
        devices.plugIn({.id = "loudspeaker",
                        .name = "Loudspeaker",
                        .outputs = {"FL", "FR"},
                        .rate = Second,
                        .latency = SpeakerLatency});
        devices.plugIn(
            {.id = "room", .name = "Room", .inputs = {"FL", "FR"}, .rate = Second, .latency = RoomLatency});
        devices.makeDefault("loudspeaker");
        devices.makeDefault("room");
        devices.setSound("room", noise);

        std::vector<int16_t> samples;
        for (int64_t frame = 0; frame < 2 * Second; frame++)
            for (int channel = 0; channel < 2; channel++)
                samples.push_back(int16_t(noise(channel, frame + 7) * 16384));
        const QMSoundQuality quality(Second, 2, 2);
        document = QMSoundDocument::documentFromSound(
            QMSound::soundWithData(QMSoundData::store(quality, samples.data(), 2 * Second)), "Song");
        controller = &recordControllerOf(*document);
    }
    ~IntoDocument() override {
        for (const auto &open : std::vector(Documents::shared().all()))
            open->close();
        QCoreApplication::processEvents();
        // Recorders use the devices until they are deleted.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        platform::UserDefaults::standard().setValue("QMRecordImmediately", {});
    }

    /// Lets time pass not much faster than in real time, since the player reads ahead meanwhile.
    void run(double seconds) {
        for (double done = 0; done < seconds; done += 0.02) {
            devices.run(0.02);
            std::this_thread::sleep_for(std::chrono::milliseconds(8));
            QCoreApplication::processEvents();
        }
    }
    void perform(const QString &command) {
        EXPECT_EQ(platform::perform({.command = command}, document.get()), platform::CommandState::Enabled);
    }
    void waitForEnd() {
        run(0.1);
        EXPECT_TRUE(comesTrue([&] { return !controller->recorder(); }));
        EXPECT_TRUE(comesTrue([&] { return !platform::waitForBackground(); }));
    }
    const QMTrack &track() const { return *document->currentTrack(); }
    /// Lets the microphone hear what the loudspeaker plays.
    void listenToSpeaker() {
        devices.setSound("room", [&played = devices.played("loudspeaker", 0)](int, int64_t frame) {
            constexpr int64_t Turn = 512; // frames that both devices process at the same time
            const int64_t at = int64_t(played.size()) - Turn + frame % Turn - SpeakerLatency - RoomLatency;
            return at < 0 ? 0 : played[size_t(at)];
        });
    }
    /// Returns how many frames of the current track, from the given one on, differ from the song at the same
    /// time.
    int64_t differentFrom(const QMTrack &song, int64_t from) const {
        const auto recorded = samplesOf(track().sound()->data()), played = samplesOf(song.sound()->data());
        int64_t different = 0;
        for (auto i = size_t(from); i < recorded.size() / 2; i++)
            different += std::abs(recorded[2 * i] - played[2 * (i + size_t(track().offset()))]) > 1;
        return different;
    }

    FakeDevices devices;
    std::shared_ptr<QMSoundDocument> document;
    QMSoundRecordController *controller = nullptr;
};

} // namespace

TEST_F(IntoDocument, ANewTrackLiesOnWhatPlayedToTheFrame) {
    listenToSpeaker();
    const auto song = document->currentTrack();
    song->sound()->setSelection({1000, 1000});
    perform("recordSoundToTrack:");
    run(0.3);
    controller->togglePause();
    run(0.7);
    controller->togglePause();
    run(0.3);
    controller->togglePause();
    run(0.6);
    recordControllerOf(*document).recorder()->take()->addMarker({"Here", 20000});
    controller->stop();
    waitForEnd();

    ASSERT_EQ(document->tracks().size(), 2);
    EXPECT_EQ(track().offset(), 1000);
    EXPECT_GT(track().sound()->length(), Second);
    EXPECT_LT(differentFrom(*song, 0), 2000) << "those that faded in and out, and no more";
    EXPECT_EQ(document->markers()->markers().size(), 1);

    document->undoManager()->undo();
    EXPECT_EQ(document->tracks(), QMSoundDocument::Tracks{song});
    EXPECT_TRUE(document->markers()->markers().empty());
}

TEST_F(IntoDocument, ANewTrackStaysInItsPlaceWhenTheMachineWasTooBusy) {
    listenToSpeaker();
    const auto song = document->currentTrack();
    perform("recordSoundToTrack:");
    run(0.3);
    controller->togglePause();
    run(0.6);
    devices.stall(0.3);
    run(0.8);
    controller->stop();
    waitForEnd();
    EXPECT_GT(track().sound()->length(), Second);
    EXPECT_LT(differentFrom(*song, Second), 500);
}

/// Returns a sample of a sound without repetitions, smooth enough to be worked out between two frames.
static double hum(double frame) {
    double sum = 0;
    for (const double pitch : {97.3, 211.9, 307.1, 401.7})
        sum += std::sin(2 * std::numbers::pi * pitch * frame / Second);
    return sum / 8;
}

/// Returns by how many frames a recording of `hum` in 16-bit stereo is late at a frame.
static int64_t lateness(const std::vector<int16_t> &samples, int64_t frame) {
    const auto difference = [&](int64_t late) {
        double sum = 0;
        for (int64_t i = frame; i < frame + 2000; i++)
            sum += std::abs(samples[size_t(2 * i)] / 32768.0 - hum(double(i - late)));
        return sum;
    };
    int64_t best = -200;
    for (int64_t late = best; late <= 200; late++)
        if (difference(late) < difference(best))
            best = late;
    return best;
}

TEST_F(IntoDocument, ANewTrackFollowsTheClockOfWhatPlayed) {
    constexpr double Speed = 1.0004; // of the microphone's clock: 77 frames too many in 4 s
    constexpr int64_t Length = 5 * Second;
    std::vector<int16_t> song;
    for (int64_t frame = 0; frame < Length; frame++)
        song.insert(song.end(), 2, int16_t(hum(double(frame)) * 32767));
    ASSERT_TRUE(document->currentTrack()->paste(
        {0, 2 * Second}, {.data = QMSoundData::store({Second, 2, 2}, song.data(), Length)}, nullptr));

    devices.setSpeed("room", Speed);
    const auto hear = [&, begin = devices.now(), &played = devices.played("loudspeaker", 0)](int,
                                                                                             int64_t frame) {
        constexpr int64_t Turn = 512;
        const std::chrono::duration<double> passed = devices.now() - begin;
        const double at =
            passed.count() * Second + double(frame % Turn) / Speed - SpeakerLatency - RoomLatency;
        const auto whole = size_t(std::max(at, 0.0));
        return whole + 1 < played.size()
                   ? std::lerp(played[whole], played[whole + 1], float(at - double(whole)))
                   : 0;
    };
    devices.setSound("room", hear);
    perform("recordSoundToTrack:");
    run(0.3);
    controller->togglePause();
    run(4.3);
    controller->stop();
    waitForEnd();

    const auto recorded = samplesOf(track().sound()->data());
    ASSERT_GT(recorded.size(), size_t(8 * Second));
    EXPECT_NEAR(double(lateness(recorded, 4000)), 0, 3);
    EXPECT_NEAR(double(lateness(recorded, 4 * Second - 3000)), 0, 3);
}

TEST_F(IntoDocument, KeepsWhatCameBeforeTheDeviceWentAway) {
    perform("recordSound:");
    run(0.3);
    controller->togglePause();
    run(0.5);
    devices.unplug("room");
    run(0.3);
    EXPECT_NE(controller->recorder()->trouble(), "");
    controller->stop();
    waitForEnd();
    EXPECT_NEAR(double(document->length()), 2.5 * Second, 3000);
}

TEST_F(IntoDocument, ReplacesWhatIsSelected) {
    track().sound()->setSelection({Second, Second + 100});
    perform("recordSound:");
    run(0.3);
    controller->togglePause();
    run(0.5);
    controller->recorder()->take()->addMarker({"Here", 50});
    // Edits and saves the document during the recording.
    EXPECT_TRUE(document->currentTrack()->clear({0, 1000}));
    document->undoManager()->breakGroup();
    const QTemporaryDir folder;
    document->saveWith(folder.filePath("Song.wav"), Document::SaveKind::SaveAs, {document->format()});
    run(0.1);
    controller->stop();
    waitForEnd();

    const int64_t begin = Second - 1000, length = document->length() - (2 * Second - 1100);
    EXPECT_NEAR(double(length), 0.6 * Second, 3000);
    EXPECT_THAT(document->markers()->markers(), ElementsAre(QMMarker{"Here", begin + 50}));
    EXPECT_EQ(track().sound()->selection(), QMSoundSelection(begin + length, begin + length));
    EXPECT_TRUE(document->isEdited()) << "the recording came after the save";
    document->undoManager()->undo();
    EXPECT_EQ(document->length(), 2 * Second - 1000);
    EXPECT_FALSE(document->isEdited());
    EXPECT_TRUE(document->markers()->markers().empty());
}

TEST_F(IntoDocument, LeavesWhatTheUserSelectsWhileItIsPutIntoOneChannel) {
    track().sound()->setSelection({Second, Second + 100, 1});
    perform("recordSound:");
    run(0.3);
    controller->togglePause();
    run(0.5);
    controller->stop();
    int64_t chosen = 0;
    while (document->length() == 2 * Second && chosen < Second / 2) {
        track().sound()->setSelection({++chosen, chosen + 1});
        devices.run(0.001);
        QCoreApplication::processEvents();
    }
    waitForEnd();
    EXPECT_GT(document->length(), 2 * Second);
    EXPECT_EQ(track().sound()->selection(), QMSoundSelection(chosen, chosen + 1));
    EXPECT_EQ(document->undoManager()->undoName(), "Recording");
}

TEST_F(IntoDocument, BeginsByItselfUnlessTheUserWantsOtherwise) {
    platform::UserDefaults::standard().setValue("QMRecordImmediately", 1);
    document->setSaved(document->state());
    perform("recordSound:");
    EXPECT_TRUE(document->isEdited());
    // Recording would begin after a second.
    controller->stop();
    EXPECT_FALSE(controller->recorder());
    EXPECT_FALSE(document->isEdited());

    perform("recordSound:");
    // The button says "Pause" already, so pressing it keeps the recording from beginning.
    controller->togglePause();
    QTest::qWait(1100);
    EXPECT_FALSE(controller->recorder()->isRecording());
    controller->cancel();

    perform("recordSound:");
    EXPECT_TRUE(comesTrue([&] { return controller->recorder()->isRecording(); }));
    controller->stop();
    waitForEnd();
    EXPECT_GE(document->length(), 2 * Second);
}

TEST_F(IntoDocument, ItsPanelTakesTheKeysOfMarkersAndOfItsButtons) {
    document->markers()->addMarkers({{"Part 4", 0}, {"Part 5", Second}});
    activate(*document->window());
    perform("recordSound:");
    run(0.3);
    controller->togglePause();
    run(0.3);
    const auto press = [&](Qt::Key key, Qt::KeyboardModifier modifier) {
        QTest::keyClick(document->window()->windowHandle(), key, modifier);
    };
    press(Qt::Key_M, Qt::ControlModifier);
    ASSERT_EQ(controller->recorder()->take()->markers().size(), 1);
    EXPECT_EQ(controller->recorder()->take()->markers()[0].name, "Part 6");
    press(Qt::Key_Return, Qt::NoModifier);
    waitForEnd();
    EXPECT_GT(document->length(), 2 * Second);
}

TEST_F(IntoDocument, ItsPanelSaysWhatItHearsAndIsUsedWithTheKeyboard) {
    QWidget &window = *document->window();
    activate(window);
    perform("recordSound:");
    const auto textOf = [&](const char *label) {
        return window.findChild<RecordPanel *>()->findChild<QLabel *>(label)->text();
    };
    const auto press = [&](Qt::Key key) { QTest::keyClick(window.windowHandle(), key); };
    EXPECT_EQ(textOf("source"), "from Default Input (Room)");

    QStringList order;
    for (int i = 0; i < 4; ++i) {
        order += QApplication::focusWidget()->objectName();
        press(Qt::Key_Tab);
    }
    EXPECT_EQ(order.mid(0, 3), QStringList({"pause", "stop", "cancel"}));
    controller->togglePause();
    run(0.3);
    press(Qt::Key_Tab);
    ASSERT_EQ(controller->recorder()->take()->markers().size(), 1);
    const QString marker = controller->recorder()->take()->markers()[0].name;
    EXPECT_TRUE(comesTrue([&] { return textOf("state").startsWith(marker + " at "); }));

    window.findChild<RecordPanel *>()->findChild<QPushButton *>("stop")->setFocus();
    press(Qt::Key_Space);
    waitForEnd();
    EXPECT_GT(document->length(), 2 * Second);
    EXPECT_TRUE(document->window()->isAncestorOf(QApplication::focusWidget()));
}

TEST_F(IntoDocument, CancellingAsksForWhatWasRecorded) {
    perform("recordSound:");
    run(0.3);
    controller->togglePause();
    run(0.3);
    controller->cancel();
    click(dialogInFront(), "Keep recording");
    EXPECT_TRUE(controller->recorder()->isRecording());
    controller->cancel();
    click(dialogInFront(), "Cancel recording");
    waitForEnd();
    EXPECT_EQ(document->length(), 2 * Second);
    EXPECT_EQ(Documents::shared().all().size(), 1);
}

TEST_F(IntoDocument, ClosingTheDocumentLosesNothing) {
    perform("recordSound:");
    run(0.3);
    controller->togglePause();
    run(0.3);
    EXPECT_TRUE(document->isEdited()) << "who quits is asked only for those";
    document->askToClose();
    click(dialogInFront(), "Stop Recording");
    waitForEnd();
    EXPECT_TRUE(comesTrue([&] { return dialogInFront(); }));
    EXPECT_GT(document->length(), 2 * Second);
    // The dialog asks whether to save the document.
    click(dialogInFront(), "Cancel");

    perform("recordSound:");
    run(0.3);
    controller->togglePause();
    run(0.3);
    // The document closes without asking the user.
    document->close();
    EXPECT_TRUE(comesTrue([&] { return Documents::shared().all().size() == 1; }));
    const auto kept = std::dynamic_pointer_cast<QMSoundDocument>(Documents::shared().all().front());
    EXPECT_NE(kept, document);
    EXPECT_NEAR(double(kept->length()), 0.3 * Second, 2000);
    EXPECT_TRUE(kept->isEdited());
}
