#include "app/recording/QMSoundRecorderDocument.h"
#include "app/document/QMSoundDocument.h"
#include "app/recording/QMRecorderWindow.h"
#include "app/shell/Documents.h"
#include "app/shell/Plugs.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/inputs/QMSoundDeviceController.h"
#include "framework/inputs/QMSoundSourceFactory.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "platform/desktop/Commands.h"
#include "platform/system/Folders.h"
#include "platform/system/UserDefaults.h"
#include "tests/app/recording/Alerts.h"
#include "tests/framework/inputs/Noise.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/FakeDevices.h"
#include "tests/support/Hands.h"
#include "tests/support/Judge.h"

#include <QLabel>
#include <QTemporaryDir>
#include <gmock/gmock.h>
#include <thread>

using namespace testing;

namespace {

class RecorderDocument : public Test {
protected:
    RecorderDocument() {
        if (QMSoundFormatManager::sharedInstance().allFormats().empty())
            loadPlugs();
        devices.setSound("microphone", noise);
        platform::UserDefaults::standard().setValue("QMDumpLocation", folder.path());
        // Forgets the settings of the test before.
        platform::UserDefaults::standard().setValue("QMRecordingConfiguration", {});
        document = std::make_shared<QMSoundRecorderDocument>();
        Documents::shared().add(document);
        document->quality().setValue("rate", 48000.0);
        run(1);
    }
    ~RecorderDocument() override {
        for (const auto &open : std::vector(Documents::shared().all()))
            open->close();
    }

    void run(double seconds) {
        for (double done = 0; done < seconds; done += 0.5) {
            devices.run(std::min(0.5, seconds - done));
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
            QCoreApplication::processEvents();
        }
    }
    void record(double seconds) {
        document->startRecording();
        run(seconds);
        document->stopRecording();
        run(0.1);
        EXPECT_TRUE(comesTrue([&] { return document->hasSound(); }));
    }
    void writeLive(const QString &name = "Take.wav") {
        document->file().setValue("writeRealTime", true);
        document->file().setValue("name", name);
    }
    std::shared_ptr<QMSoundDocument> opened() {
        return std::dynamic_pointer_cast<QMSoundDocument>(Documents::shared().all().back());
    }
    int64_t lengthOf(const QString &name) {
        return outputOf("soxi", {"-s", folder.filePath(name)}).toLongLong();
    }

    const QTemporaryDir folder;
    FakeDevices devices;
    std::shared_ptr<QMSoundRecorderDocument> document;
};

} // namespace

TEST_F(RecorderDocument, ASecondTakeAsksForTheFirstOne) {
    record(1);
    EXPECT_TRUE(document->isEdited());
    // The rate of the next take doesn't change this one.
    document->quality().setValue("rate", 96000.0);
    run(1);
    document->startRecording();
    answer("Cancel");
    EXPECT_FALSE(document->recorder().isRecording());
    document->openSound();
    ASSERT_TRUE(opened());
    EXPECT_NEAR(double(opened()->length()), 48000, 600);
    EXPECT_EQ(opened()->rate(), 48000);
    EXPECT_TRUE(opened()->isEdited());
}

TEST_F(RecorderDocument, ATakeThatItsFileHoldsIsSaved) {
    writeLive("Talk with Dr. Smith");
    record(2);
    EXPECT_FALSE(document->isEdited());
    EXPECT_NEAR(double(lengthOf("Talk with Dr. Smith.wav")), 96000, 600);
    document->openSound();
    ASSERT_TRUE(opened());
    EXPECT_EQ(opened()->path(), folder.filePath("Talk with Dr. Smith.wav"));
    writeLive("Talk.flac"); // though the format is WAVE
    EXPECT_EQ(document->livePath(), folder.filePath("Talk.wav"));
    EXPECT_FALSE(opened()->isEdited());
}

TEST_F(RecorderDocument, OnlyAFileWithAllTracksAndMarkersCountsAsSaved) {
    // This format stores tracks one behind the other, so a file that grows during the recording has only the
    // first.
    document->file().setValue("format", "Velmora");
    writeLive("Take.velm");
    document->quality().setValue("configuration", int(QMRecorderSource::Quadro));
    run(1);
    record(1);
    EXPECT_TRUE(document->isEdited());
    document->file().setValue("format", "WAVE");
    const auto saved = std::make_shared<bool>();
    document->save(folder.filePath("All.wav"), Document::SaveKind::SaveAs, [=](bool done) { *saved = done; });
    EXPECT_TRUE(comesTrue([&] { return *saved; }));
    EXPECT_EQ(outputOf("soxi", {"-c", folder.filePath("All.wav")}).trimmed(), "4");
    EXPECT_FALSE(document->isEdited());

    writeLive("Live.wav");
    record(1);
    EXPECT_EQ(outputOf("soxi", {"-c", folder.filePath("Live.wav")}).trimmed(), "4");
    EXPECT_FALSE(document->isEdited());
}

/// The markers are added by the next save, in the recorder as well as in a document window.
TEST_F(RecorderDocument, AFileThatLacksItsMarkersIsTheDocumentsAllTheSame) {
    for (const bool isOpened : {false, true}) {
        const QString name = isOpened ? "Opened.mp3" : "Recorder.mp3";
        document->file().setValue("format", "Mp3 (LAME)");
        writeLive(name);
        document->startRecording();
        run(1);
        document->recorder().take()->addMarker({"Song", 24000});
        run(1);
        document->stopRecording();
        run(0.1);
        ASSERT_TRUE(comesTrue([&] { return document->hasSound(); }));
        EXPECT_TRUE(document->isEdited());
        document->file().setValue("format", "WAVE"); // for the next round
        if (isOpened)
            document->openSound();
        const std::shared_ptr<Document> saved = Documents::shared().all().back();
        EXPECT_EQ(saved->path(), folder.filePath(name));
        EXPECT_EQ(saved->isEdited(), true);
        platform::perform({.command = "saveDocument:"}, saved.get());
        EXPECT_TRUE(comesTrue([&] { return !saved->isEdited(); }));
        const QByteArray judged = outputOf("ffprobe", {"-v", "error", "-show_chapters", "-show_entries",
                                                       "stream=codec_name", folder.filePath(name)});
        EXPECT_THAT(judged.toStdString(), AllOf(HasSubstr("codec_name=mp3"), HasSubstr("title=Song"),
                                                HasSubstr("start_time=0.500000")));
    }
}

TEST_F(RecorderDocument, BeginsWithWhatItKnowsWhateverIsStored) {
    platform::UserDefaults &defaults = platform::UserDefaults::standard();
    for (const char *format : {"SoundDesigner", "Gone"}) {
        defaults.setValue("QMDumpFileFormat", format);
        defaults.setValue("QMRecordingConfiguration", 99);
        const auto next = std::make_shared<QMSoundRecorderDocument>();
        EXPECT_EQ(next->format(), QMSoundFormatManager::sharedInstance().allWritableFormats().front());
        EXPECT_EQ(next->quality().value("configuration"), int(QMRecorderSource::Stereo));
    }
    defaults.setValue("QMDumpFileFormat", {});
}

/// After a crash, only recordings that nobody has saved are restored.
TEST_F(RecorderDocument, WhatIsSavedSaysSo) {
    const auto areSaved = [](int count) {
        return comesTrue([=] {
            // Windows that are still to be deleted hold documents.
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
            return QDir(*platform::temporaryFolder()).entryList({"Temp_Velm_*.saved"}).size() == count;
        });
    };
    writeLive();
    record(1);
    EXPECT_TRUE(areSaved(1));
    document->file().setValue("writeRealTime", false);
    record(1);
    EXPECT_TRUE(areSaved(0)); // the temporary files of the first take are gone
    document->openSound();
    opened()->setFormat(document->format());
    opened()->save(folder.filePath("Copy.wav"), Document::SaveKind::SaveTo);
    opened()->save(folder.filePath("Saved.wav"), Document::SaveKind::SaveAs);
    EXPECT_TRUE(areSaved(1));
}

/// Settings that change after a take are for the next one.
TEST_F(RecorderDocument, LaterSettingsDontChangeWhatIsSaved) {
    document->file().setValue("format", "Velmora");
    writeLive("Take.velm");
    document->quality().setValue("configuration", int(QMRecorderSource::Quadro));
    document->quality().setValue("depth", 2);
    run(1);
    document->startRecording();
    run(1);
    document->stopRecording();
    devices.run(0.1);
    // The file of the take isn't complete yet.
    EXPECT_TRUE(comesTrue([&] { return !document->recorder().isRecording(); }));
    document->quality().setValue("configuration", int(QMRecorderSource::Stereo));
    document->quality().setValue("depth", 0);
    EXPECT_TRUE(comesTrue([&] { return document->hasSound(); }));
    EXPECT_TRUE(document->isEdited()) << "the file has one of two tracks";
    document->file().setValue("format", "WAVE");
    const auto saved = std::make_shared<bool>();
    document->save(folder.filePath("All.wav"), Document::SaveKind::SaveAs, [=](bool done) { *saved = done; });
    EXPECT_TRUE(comesTrue([&] { return *saved; }));
    EXPECT_EQ(outputOf("soxi", {"-b", folder.filePath("All.wav")}).trimmed(), "24");
}

TEST_F(RecorderDocument, OpensOnceHoweverOftenItIsAsked) {
    document->startRecording();
    run(1);
    document->openSound();
    document->openSound();
    run(0.1);
    EXPECT_TRUE(comesTrue([&] { return opened() != nullptr; }));
    run(0.1);
    EXPECT_EQ(Documents::shared().all().size(), 1);
}

TEST_F(RecorderDocument, NothingIsOpenedOfWhatOnlyWaited) {
    devices.setSound("microphone", [](int, int64_t) { return 0.0F; });
    document->timer().start.setValues({{"type", QMTimerController::OnLevel}, {"threshold", -20}});
    run(1);
    document->startRecording();
    document->startRecording(); // gives up waiting for a loud sound
    document->openSound();      // asks for the sound before the recorder has stopped
    run(0.1);
    EXPECT_TRUE(comesTrue([&] { return !document->recorder().isRecording(); }));
    run(0.1);
    EXPECT_THAT(Documents::shared().all(), ElementsAre(document));
}

TEST_F(RecorderDocument, OverwritesOnlyWhatTheUserWasAskedAbout) {
    writeLive();
    document->timer().start.setValues({{"type", QMTimerController::OnLevel}, {"threshold", -20}});
    devices.setSound("microphone", [](int, int64_t) { return 0.0F; });
    run(1);
    document->startRecording();
    // Another recorder has begun to write this file meanwhile.
    QFile other(folder.filePath("Take.wav"));
    ASSERT_TRUE(other.open(QFile::WriteOnly));
    devices.setSound("microphone", noise);
    run(1);
    document->stopRecording();
    run(0.1);
    EXPECT_TRUE(comesTrue([&] { return document->hasSound(); }));
    EXPECT_EQ(document->path(), folder.filePath("Take-1.wav"));
    EXPECT_TRUE(other.exists());

    document->timer().start.setValue("type", QMTimerController::ByHand);
    document->startRecording();
    answer("Yes");
    run(1);
    document->stopRecording();
    run(0.1);
    EXPECT_TRUE(comesTrue([&] { return document->hasSound(); }));
    EXPECT_EQ(document->path(), folder.filePath("Take.wav"));
}

/// Any window may change such settings, as the choice of the program to record.
TEST_F(RecorderDocument, NewSettingsOfAnInputWaitForTheEndOfTheRecording) {
    document->showWindow();
    static_cast<QMRecorderWindow *>(document->window())->selectPane("QMRecorder-CSource");
    const auto &inputs = *document->window()->findChild<QMSoundDeviceController *>();
    const auto source = [&] { return document->recorder().source(); };
    const auto change = [&](int channel) {
        inputs.deviceDescription()->factory->setSettings({{"channels", QVariantList{channel, channel}}});
    };
    const auto first = source();
    change(1);
    const auto second = source();
    EXPECT_NE(second, first);
    document->startRecording();
    run(1);
    change(0);
    EXPECT_EQ(source(), second);
    document->stopRecording();
    run(0.1);
    EXPECT_TRUE(comesTrue([&] { return document->hasSound(); }));
    EXPECT_NE(source(), second);
}

TEST_F(RecorderDocument, ATakeWithoutAFrameIsNothingToSave) {
    devices.unplug("microphone");
    run(1);
    document->startRecording();
    run(0.5);
    document->openSound();
    EXPECT_TRUE(comesTrue([&] { return !document->recorder().isRecording(); }));
    run(0.1);
    EXPECT_THAT(Documents::shared().all(), ElementsAre(document));
    EXPECT_FALSE(document->hasSound());
    EXPECT_FALSE(document->isEdited());
}

TEST_F(RecorderDocument, RecordsOnlyWhenTheFileToWriteHasAName) {
    document->showWindow();
    static_cast<QMRecorderWindow *>(document->window())->selectPane("QMRecorder-DFile");
    writeLive("");
    document->window()->findChild<QAbstractButton *>("record")->click();
    answer("OK");
    EXPECT_FALSE(document->recorder().isRecording());
}

TEST_F(RecorderDocument, AFileThatCantBeWrittenIsToldAndTheTakeStays) {
    writeLive("missing/Take.wav");
    document->file().setValue("location", folder.filePath("gone"));
    document->startRecording();
    run(1);
    EXPECT_THAT(answer("OK").toStdString(), HasSubstr("Take.wav"));
    EXPECT_TRUE(document->recorder().isRecording());
    EXPECT_FALSE(document->fillsLiveFile());
    document->stopRecording();
    run(0.1);
    EXPECT_TRUE(comesTrue([&] { return document->hasSound(); }));
    EXPECT_TRUE(document->isEdited());
}

TEST_F(RecorderDocument, ClosingWhileItRecordsAsksAndCompletesTheFile) {
    writeLive();
    document->startRecording();
    run(2);
    document->askToClose();
    answer("Keep Recording");
    run(0.1);
    EXPECT_TRUE(document->recorder().isRecording());

    document->askToClose();
    answer("Stop Recording");
    run(0.1);
    EXPECT_TRUE(comesTrue([&] { return Documents::shared().all().empty(); }));
    EXPECT_NEAR(double(lengthOf("Take.wav")), 2.2 * 48000, 600);
}

TEST_F(RecorderDocument, BeginsAndEndsByTheTimer) {
    document->timer().start.setValues({{"type", QMTimerController::After}, {"after", 1}, {"unit", 0}});
    document->timer().stop.setValues({{"type", QMTimerController::After}, {"after", 1}, {"unit", 0}});
    document->startRecording();
    EXPECT_EQ(document->waitingFor(), "Start in one second");
    EXPECT_TRUE(comesTrue([&] { return document->recorder().isRecording(); }));
    run(0.5);
    EXPECT_TRUE(comesTrue([&] { return document->hasSound(); }));

    document->setSaved(document->state());
    document->startRecording();
    document->startRecording(); // gives up waiting for the start
    EXPECT_EQ(document->waitingFor(), "");
    document->startRecording();
    std::optional<bool> closed;
    Documents::shared().closeAll([&](bool all) { closed = all; });
    answer("Keep Waiting");
    EXPECT_TRUE(comesTrue([&] { return closed == false; }));
    document->stopRecording();
    EXPECT_EQ(document->waitingFor(), "");
}

/// The timer's settings may come from a recording of long ago.
TEST_F(RecorderDocument, SaysWhenItEndsByItselfAndThatItHas) {
    document->timer().start.setValues({{"type", QMTimerController::ByHand}});
    document->timer().stop.setValues(
        {{"type", QMTimerController::OnLevel}, {"threshold", -50}, {"duration", 2}});
    document->showWindow();
    const auto *state = document->window()->findChild<QLabel *>("state");
    EXPECT_THAT(state->text().toStdString(), HasSubstr("The recording ends after 2 s of silence."));
    record(1);
    EXPECT_EQ(document->endedBy(), "");

    document->setSaved(document->state());
    document->startRecording();
    run(1);
    EXPECT_THAT(state->text().toStdString(), HasSubstr("The recording ends after 2 s of silence."));
    devices.setSound("microphone", [](int, int64_t) { return 0.0F; });
    run(3);
    EXPECT_TRUE(comesTrue([&] { return document->hasSound(); }));
    EXPECT_EQ(document->endedBy(), "Ended after 2 s of silence");
}

TEST_F(RecorderDocument, WaitsForSoundWhateverIsChangedMeanwhileAndCloses) {
    devices.setSound("microphone", [](int, int64_t) { return 0.0F; });
    document->timer().start.setValues({{"type", QMTimerController::OnLevel}, {"threshold", -20}});
    run(1);
    document->startRecording();
    document->quality().setValue("rate", 44100.0);
    run(1);
    EXPECT_EQ(document->waitingFor(), "Waiting for sound");
    devices.setSound("microphone", noise);
    run(1);
    EXPECT_TRUE(comesTrue([&] { return document->recorder().isRecording(); }));
    EXPECT_EQ(document->recorder().take()->quality().rate(), 44100);
    document->stopRecording();
    run(0.1);
    EXPECT_TRUE(comesTrue([&] { return document->hasSound(); }));

    devices.setSound("microphone", [](int, int64_t) { return 0.0F; });
    document->setSaved(document->state());
    run(1);
    document->startRecording();
    document->askToClose();
    run(0.1);
    click(dialogInFront(), "Don't Record");
    EXPECT_TRUE(comesTrue([&] { return Documents::shared().all().empty(); }));
}

TEST_F(RecorderDocument, TheMenuSetsMarkersWhileItRecords) {
    document->showWindow();
    const auto addMarker = [&] {
        return platform::perform({.command = "addMarker:"}, platform::firstTarget(document->window()));
    };
    EXPECT_EQ(addMarker(), platform::CommandState::Disabled);
    document->startRecording();
    run(1);
    EXPECT_EQ(addMarker(), platform::CommandState::Enabled);
    document->stopRecording();
    run(0.1);
    EXPECT_EQ(addMarker(), platform::CommandState::Disabled);
    ASSERT_EQ(document->recorder().take()->markers().size(), 1);
    EXPECT_NEAR(double(document->recorder().take()->markers()[0].position), 48000, 5000);
}

TEST_F(RecorderDocument, ItsWindowSaysWhatItHearsAndKeepsSpaceForRecording) {
    writeLive();
    document->showWindow();
    QWidget &window = *document->window();
    activate(window);
    EXPECT_EQ(window.findChild<QLabel *>("source")->text(), "Source: Default Input (Microphone)");
    const auto press = [&](Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClick(window.windowHandle(), key, modifiers);
    };
    auto &panes = static_cast<QMRecorderWindow &>(window);
    ASSERT_TRUE(panes.selectPane("QMRecorder-ETimer"));
    window.findChild<QWidget *>("startViewType0")->setFocus();
    ASSERT_TRUE(panes.selectPane("QMRecorder-ARecord"));
    press(Qt::Key_Space);
    EXPECT_TRUE(document->recorder().isRecording());
    run(1);
    // This button doesn't react to Space.
    click(window.findChild<QAbstractButton *>("playThrough"));
    press(Qt::Key_Space);
    EXPECT_TRUE(document->recorder().isPaused());
    press(Qt::Key_Period, Qt::ControlModifier);
    run(0.1);
    EXPECT_TRUE(comesTrue([&] { return document->hasSound(); }));
    EXPECT_EQ(QApplication::focusWidget(), window.findChild<QWidget *>("record")) << "for the space bar";
}

TEST_F(RecorderDocument, ItsLettersRecordAndPauseWhateverHasTheFocus) {
    for (const auto &[pane, field] :
         {std::pair("QMRecorder-BQuality", "rate"), std::pair("QMRecorder-ETimer", "duration")}) {
        SCOPED_TRACE(field);
        document = std::make_shared<QMSoundRecorderDocument>();
        Documents::shared().add(document);
        document->showWindow();
        auto &window = static_cast<QMRecorderWindow &>(*document->window());
        activate(window);
        ASSERT_TRUE(window.selectPane(pane));
        auto *widget = window.findChild<QWidget *>(field);
        widget->setEnabled(true);
        widget->setFocus();
        ASSERT_TRUE(widget->hasFocus());

        // Qt shows how a letter presses a button, so it takes a moment.
        const auto press = [&](Qt::Key key) { QTest::keyClick(window.windowHandle(), key, Qt::AltModifier); };
        const QMSoundRecorder &recorder = document->recorder();
        press(Qt::Key_R);
        ASSERT_TRUE(comesTrue([&] { return recorder.isRecording(); }));
        press(Qt::Key_U);
        EXPECT_TRUE(comesTrue([&] { return recorder.isPaused(); }));
        press(Qt::Key_R);
        EXPECT_TRUE(comesTrue([&] { return !recorder.isPaused(); }));
    }
}

TEST(QMSoundRecorderDocument, CountsDown) {
    EXPECT_EQ(QMSoundRecorderDocument::countdown(9000), "Start in 2 hours and 31 minutes");
    EXPECT_EQ(QMSoundRecorderDocument::countdown(7200), "Start in one hour and 61 minutes");
    EXPECT_EQ(QMSoundRecorderDocument::countdown(59), "Start in 60 seconds");
    EXPECT_EQ(QMSoundRecorderDocument::countdown(0), "Start in one second");
}

TEST(QMTimerController, MovesAnOldTimerToNow) {
    platform::UserDefaults &defaults = platform::UserDefaults::standard();
    const QDateTime before = QDateTime::currentDateTime().addDays(-3);
    defaults.setValue("QMStartTimer2", QVariantMap{{"type", 1}, {"date", before}});
    defaults.setValue("QMStopTimer2", QVariantMap{{"type", 1}, {"date", before.addSecs(5400)}});
    QMTimerController timer;
    const QDateTime start = timer.start.value("date").toDateTime();
    EXPECT_GT(start, QDateTime::currentDateTime());
    EXPECT_LE(start, QDateTime::currentDateTime().addSecs(300));
    EXPECT_EQ(start.secsTo(timer.stop.value("date").toDateTime()), 5400);
}
