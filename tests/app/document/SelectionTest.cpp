/*
 * Checks what becomes of the selection when an edit ends later than the user's next step. The
 * fixture holds a document with a single mono track of 1000 frames. Each test issues a command
 * while other work is under way, may select something else meanwhile, and then calls perform with
 * an empty command before it looks at the selection and the samples.
 */
#include "tests/app/document/Editing.h"

#include <gmock/gmock.h>

using testing::Each;

namespace {

struct Selection : testing::Test {
    void SetUp() override { setSmartEdits(0); }
    void TearDown() override { closeAll(); }

    // Must stay ahead of the document, which is built from it, because members are initialized in
    // the order of their declaration.
    const std::shared_ptr<QMTrack> track = trackOf(noise(1000, 1, 3));
    const std::shared_ptr<QMSoundDocument> document = QMSoundDocument::documentFromTracks({track});

    QMSoundSelection selected() const { return document->currentTrack()->sound()->selection(); }
};

TEST_F(Selection, IsTheUsersWhateverEndsMeanwhile) {
    // Each edit starts with 100 to 300 selected. After "clear:" has removed these 200 frames, a
    // user's 500 to 600 lies at 300 to 400. "crop:" keeps nothing but these frames, so 500 to 600
    // lies behind the new end and becomes an empty range at 200. Edits that keep the length leave
    // both ranges as they are.
    const struct {
        const char *command;
        QMSoundSelection ofEdit, ofUser; ///< expected without and with a new selection during the edit
    } cases[] = {
        {"clear:", {100, 100}, {300, 400}},         {"deleteAll:", {100, 100}, {300, 400}},
        {"cut:", {100, 100}, {300, 400}},           {"crop:", {0, 200}, {200, 200}},
        {"silence:", {100, 300}, {500, 600}},       {"insertGap:", {100, 300}, {500, 600}},
        {"clearEnvelope:", {100, 300}, {500, 600}}, {"convertToStereo:", {100, 300}, {500, 600}},
        {"flatten:", {100, 300}, {500, 600}},
    };
    for (const auto &[command, ofEdit, ofUser] : cases)
        for (const bool goesOn : {false, true}) {
            const std::vector<int16_t> before = samplesOf(*document->currentTrack());
            document->currentTrack()->sound()->setSelection({100, 300});
            {
                const OtherWork work(document);
                platform::perform({.command = command}, document.get());
                if (goesOn)
                    document->currentTrack()->sound()->setSelection({500, 600});
            }
            perform(*document, {});
            EXPECT_EQ(selected(), goesOn ? ofUser : ofEdit) << command;
            perform(*document, "undo:");
            if (!goesOn)
                EXPECT_EQ(selected(), QMSoundSelection(100, 300)) << command;
            EXPECT_EQ(samplesOf(*document->currentTrack()), before) << command;
        }
}

TEST_F(Selection, IsWhatTheNextCommandWorksOn) {
    const platform::Completion begun, end;
    track->sound()->selectAll();
    // The edit works with copies of both completions, so a copy must share its state with the
    // original. It stays open until end is finished, so that "clear:" is issued in the middle of
    // it.
    document->editInBackground(track, "Long",
                               [=](const auto &track, const QMSoundSelection &range, QMProcessing &task) {
                                   begun.finish();
                                   end.wait();
                                   return track->silence(range, &task);
                               });
    begun.wait();
    track->sound()->setSelection({200, 300});
    platform::perform({.command = "clear:"}, document.get());
    track->sound()->setSelection({700, 700});
    end.finish();
    perform(*document, {});
    // All 1000 frames are silenced and 100 of them cut out, which leaves 900 zeros. Position 700
    // lies behind the cut and moves to 600.
    EXPECT_EQ(samplesOf(*track), std::vector<int16_t>(900));
    EXPECT_EQ(selected(), QMSoundSelection(600, 600));
}

TEST_F(Selection, StaysInTheTrackWhereTheUserWorks) {
    track->sound()->setSelection({100, 300});
    for (const bool goesOn : {false, true}) {
        {
            const OtherWork work(document);
            platform::perform({.command = "duplicateTrack:"}, document.get());
            if (goesOn)
                document->currentTrack()->sound()->setSelection({500, 600});
        }
        const auto before = document->currentTrack();
        perform(*document, {});
        EXPECT_EQ(document->currentTrack() == before, goesOn);
    }

    document->setCurrentTrack(track);
    track->sound()->setSelection({100, 300});
    const auto other = document->tracks()[1] == track ? document->tracks()[0] : document->tracks()[1];
    {
        const OtherWork work(document);
        platform::perform({.command = "deleteAll:"}, document.get());
        document->setCurrentTrack(other);
        other->sound()->setSelection({700, 800});
    }
    perform(*document, {});
    // The 200 frames also vanish from the other track, so 700 to 800 becomes 500 to 600 there.
    EXPECT_EQ(selected(), QMSoundSelection(500, 600));
    EXPECT_EQ(track->sound()->selection(), QMSoundSelection(100, 100));
}

} // namespace
