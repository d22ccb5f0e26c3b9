#include "app/document/QMDocumentPlayback.h"
#include "app/document/QMSoundDocument.h"
#include "app/shell/Documents.h"
#include "framework/controls/Converters.h"
#include "framework/dialogs/QMSettingsDialog.h"
#include "framework/services/QMAccessController.h"
#include "framework/services/QMUndoManager.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "platform/events/Threads.h"
#include "tests/support/Hands.h"
#include "tests/support/Samples.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

struct DocumentDialogs : testing::Test {
    DocumentDialogs() {
        addConverters([] { return QMTimeBase(); });
    }
    ~DocumentDialogs() override {
        for (const auto &document : std::vector(Documents::shared().all()))
            document->close();
    }

    static QMSettingsDialog *open(QMSoundDocument &document, const QString &command) {
        EXPECT_EQ(platform::perform({.command = command}, &document), platform::CommandState::Enabled);
        return dynamic_cast<QMSettingsDialog *>(dialogInFront());
    }

    /// Changes settings of the dialog, presses OK and waits for the work that follows.
    static void answer(QMSettingsDialog *dialog, const QVariantMap &changes) {
        QVariantMap settings = dialog->settings();
        settings.insert(changes);
        dialog->doSetSettings(settings);
        dialog->ok();
        do
            QCoreApplication::processEvents();
        while (platform::waitForBackground());
    }

    static std::shared_ptr<QMTrack> track(int frames, int64_t offset = 0) {
        const auto track = trackOf(dataOf<int16_t>(std::vector<int16_t>(size_t(frames), 1000)));
        track->setOffset(offset);
        return track;
    }
};

} // namespace

TEST_F(DocumentDialogs, SelectWhereTheUserWantsInTheSoundThatWasInFront) {
    const auto document = QMSoundDocument::documentFromTracks({track(10000), track(10000, 500)});
    const auto sound = document->currentTrack()->sound();
    struct Case {
        const char *command;
        int64_t place;
        QMSoundSelection expected;
    };
    for (const Case &each : std::vector<Case>{{"extendTo:", 1000, {500, 3000}},
                                              {"extendTo:", 2000, {1500, 3000}},
                                              {"extendTo:", 2500, {2000, 3000}},
                                              {"extendTo:", 2501, {1000, 2001}},
                                              {"goTo:", 2501, {2001, 2001}},
                                              {"goTo:", 99'999, {10'000, 10'000}}}) {
        sound->setSelection({1000, 3000, 1});
        auto *dialog = open(*document, each.command);
        ASSERT_TRUE(dialog);
        EXPECT_EQ(dialog->settings()["location"], 1500) << "on the timeline";
        document->setCurrentTrack(document->tracks()[0]);
        const auto other = QMSoundDocument::documentFromTracks({track(10)});
        answer(dialog, {{"location", qint64(each.place)}});
        EXPECT_EQ(sound->selection(), each.expected) << each.command << each.place;
        document->setCurrentTrack(document->tracks()[1]);
    }
}

TEST_F(DocumentDialogs, ChangeTheRateOfAllInOneStep) {
    struct Case {
        bool keepsSamples;
        int64_t growth;
    };
    for (const auto &[keepsSamples, growth] : {Case{false, 2}, Case{true, 1}}) {
        const auto first = track(1000), second = track(2000, 500);
        second->metadata()->setValue("QMGapsList", QVariantList{QVariantMap{{"pos", 100}, {"length", 50}}});
        const auto document = QMSoundDocument::documentFromTracks({first, second}, {}, {}, {{"A", 700}});
        document->setCurrentTrack(first);
        first->sound()->setSelection({100, 200});
        QCoreApplication::processEvents(); // the play head follows the selection
        document->playback().controller().setPlayerPos(300);

        answer(open(*document, "characteristics:"), {{"rate", 88200.0F}, {"resample", keepsSamples}});
        ASSERT_EQ(document->rate(), 88200);
        EXPECT_EQ(document->bits(), 16);
        EXPECT_EQ(document->length(), 2500 * growth);
        EXPECT_EQ(document->markers()->markers()[0].position, 700 * growth);
        EXPECT_EQ(document->playback().position(), 300 * growth);
        EXPECT_EQ(document->currentTrack(), document->tracks()[0]);
        EXPECT_EQ(document->currentTrack()->sound()->selection(),
                  QMSoundSelection(100 * growth, 200 * growth));
        EXPECT_THAT(document->tracks()[1]->gaps(), ElementsAre(QMGap{100 * growth, 50 * growth}));

        EXPECT_EQ(document->undoManager()->undoName(), "Change Characteristics");
        document->undoManager()->undo();
        EXPECT_FALSE(document->undoManager()->canUndo());
        EXPECT_THAT(document->tracks(), ElementsAre(first, second));
        EXPECT_EQ(first->sound()->quality().rate(), 44100);
        EXPECT_EQ(document->markers()->markers()[0].position, 700);
    }
}

TEST_F(DocumentDialogs, ChangeTheDepthAndTheSamplesOnlyOnRequest) {
    const auto document = QMSoundDocument::documentFromTracks({track(1000)});
    const auto before = document->tracks();
    answer(open(*document, "characteristics:"), {});
    EXPECT_FALSE(document->undoManager()->canUndo()) << "nothing was changed";

    answer(open(*document, "characteristics:"), {{"depth", 8}});
    EXPECT_EQ(document->bits(), 8);
    EXPECT_EQ(document->tracks(), before);
    document->undoManager()->undo();
    EXPECT_EQ(document->bits(), 16);

    answer(open(*document, "characteristics:"), {{"depth", 8}, {"quantize", true}});
    EXPECT_THAT(samplesOf(*document->tracks()[0]), testing::Each(1024));
    document->undoManager()->undo();
    answer(open(*document, "characteristics:"), {{"depth", 24}});
    EXPECT_EQ(document->bytes(), 4);
}

TEST_F(DocumentDialogs, ChangeSoundsOfInstrumentsWithOtherRates) {
    for (const double rate : {100.0, 1e6}) {
        const auto document =
            QMSoundDocument::documentFromTracks({trackOf(dataOf(std::vector<int16_t>(1000), 1, rate))});
        answer(open(*document, "characteristics:"), {{"depth", 8}});
        EXPECT_EQ(document->bits(), 8);
        EXPECT_EQ(document->rate(), rate);
    }
}

TEST_F(DocumentDialogs, KeepWhatTheUserDoesWhileTheRateChanges) {
    const auto document = QMSoundDocument::documentFromTracks({track(44100 * 60)});
    auto *dialog = open(*document, "characteristics:");
    dialog->doSetSettings({{"rate", 48000.0F}, {"depth", 16}});
    dialog->ok();
    ASSERT_TRUE(comesTrue([&] { return document->accessController()->beingAccessed(); }));
    document->tracks()[0]->metadata()->setValue("volume", 0.5);
    ASSERT_TRUE(comesTrue([&] { return document->rate() == 48000; }));
    EXPECT_EQ(document->tracks()[0]->metadata()->value("volume"), 0.5);
}

TEST_F(DocumentDialogs, RefuseRatesThatNoSoundCanHave) {
    const auto document = QMSoundDocument::documentFromTracks({track(10)});
    auto *dialog = open(*document, "characteristics:");
    answer(dialog, {{"rate", 0.0F}});
    EXPECT_EQ(dialogInFront(), dialog);
    dialog->cancel();
}
