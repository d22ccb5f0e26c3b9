/*
 * Checks how a document treats its tracks and markers when they are edited, what undo restores,
 * when it counts as edited and how many files are read at once. Most tests build a document from
 * tracks of constant samples, change it through the document, a track or a menu command, and
 * compare offsets, markers or undo names with worked positions. The last one uses a reader that
 * the test can hold back, to look at loading while it is under way. Open documents are kept in a
 * shared list, so tests close theirs at the end.
 */
#include "app/document/QMSoundDocument.h"

#include "app/document/QMDocumentPlayback.h"
#include "app/shell/Documents.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/model/QMTrackPiece.h"
#include "framework/services/QMAccessController.h"
#include "framework/services/QMProcessing.h"
#include "framework/services/QMUndoManager.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "platform/base/Errors.h"
#include "platform/events/Threads.h"
#include "platform/system/Files.h"
#include "platform/system/Machine.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/Hands.h"
#include "tests/support/Samples.h"

#include <QTemporaryDir>
#include <atomic>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::Field;
using testing::IsEmpty;
using Tracks = QMSoundDocument::Tracks;

// Adds a length and a place on the timeline to the helper of the same name that takes data. The
// samples are constant but not zero, since these tests look at positions and not at what is heard.
static std::shared_ptr<QMTrack> trackOf(int frames, int64_t offset = 0) {
    const auto track = trackOf(dataOf<int16_t>(std::vector<int16_t>(size_t(frames), 1000)));
    track->setOffset(offset);
    return track;
}

static void closeAll() {
    // Closing takes a document out of the shared list, so the loop runs over a copy.
    for (const auto &document : std::vector(Documents::shared().all()))
        document->close();
}

static std::vector<int64_t> offsetsOf(const QMSoundDocument &document) {
    std::vector<int64_t> offsets;
    for (const auto &track : document.tracks())
        offsets.push_back(track->offset());
    return offsets;
}

/// Undoes all steps and returns their names, as the menu shows them.
static QStringList undoAll(QMSoundDocument &document) {
    QStringList names;
    while (document.undoManager()->canUndo()) {
        // The name has to be read before undoing, because afterwards it belongs to the step
        // before. The names therefore come newest first.
        names += document.undoManager()->undoName();
        document.undoManager()->undo();
    }
    return names;
}

TEST(QMSoundDocument, UndoesWhatHappensToItsTracks) {
    const auto a = trackOf(100), b = trackOf(200, 500), c = trackOf(300), d = trackOf(10);
    const auto document = QMSoundDocument::documentFromTracks({a, b});
    // Closing the undo group after a change makes it a step of its own; otherwise neighbouring
    // changes could be undone together.
    const auto step = [&](const platform::Job &change) {
        change();
        document->undoManager()->breakGroup();
    };
    step([&] { document->addTrack(c, 1); });
    EXPECT_EQ(document->currentTrack(), c);
    // The tracks are a, c, b at this point, and moving a to index 2 gives c, b, a.
    step([&] { document->moveTrack(a, 2); });
    EXPECT_THAT(document->tracks(), ElementsAre(c, b, a));
    step([&] { document->replaceTracks({b, a}, {d}); });
    EXPECT_THAT(document->tracks(), ElementsAre(c, d));
    step([&] { document->removeTrack(c); });
    // When the current track is removed, one that is left takes its place.
    EXPECT_EQ(document->currentTrack(), d);
    EXPECT_EQ(document->length(), 10);
    step([&] { document->setTracks({a}, {{"Verse", 5}}, 24); });
    EXPECT_EQ(document->bits(), 24);

    EXPECT_THAT(undoAll(*document), ElementsAre("Change Characteristics", "Delete Track", "Change Tracks",
                                                "Move Track", "Add Track"));
    EXPECT_THAT(document->tracks(), ElementsAre(a, b));
    EXPECT_THAT(document->markers()->markers(), IsEmpty());
    EXPECT_EQ(document->bits(), 16);
    // The loop has no body, since redo itself tells whether there was a step to repeat.
    while (document->undoManager()->redo()) {}
    EXPECT_THAT(document->tracks(), ElementsAre(a));
    EXPECT_EQ(document->markers()->markers().size(), 1);
    document->removeTrack(a);
    EXPECT_THAT(Documents::shared().all(), IsEmpty()) << "without a track it closes";
}

TEST(QMSoundDocument, HasItsEarliestTrackBeginAtZero) {
    const auto document =
        QMSoundDocument::documentFromTracks({trackOf(100), trackOf(100, 500)}, {}, {}, {{"Verse", 700}});
    // The offsets would become 100 and 500. As the earliest has to be 0, everything moves back by
    // 100, which gives 0 and 400 and takes the marker from 700 to 600.
    document->shiftTrack(document->tracks()[0], 100);
    EXPECT_THAT(offsetsOf(*document), ElementsAre(0, 400));
    document->undoManager()->breakGroup();
    // The second track would begin at 400 - 600 = -200. Everything moves forward by 200 instead,
    // so the offsets are 200 and 0 and the marker goes from 600 to 800.
    document->shiftTrack(document->tracks()[1], -600);
    EXPECT_THAT(offsetsOf(*document), ElementsAre(200, 0));
    EXPECT_THAT(document->markers()->markers(), ElementsAre(QMMarker{"Verse", 800})) << "with the others";
    EXPECT_THAT(undoAll(*document), ElementsAre("Shift Track", "Shift Track"));
    EXPECT_THAT(offsetsOf(*document), ElementsAre(0, 500));
    EXPECT_THAT(document->markers()->markers(), ElementsAre(QMMarker{"Verse", 700}));
    closeAll();
}

TEST(QMSoundDocument, KeepsMarkersWithTheSoundThatTheyAreAt) {
    // Set explicitly, so that the positions below don't depend on what the defaults happen to
    // hold.
    platform::UserDefaults::standard().setValue("QMSmartEdit", false);
    const auto first = trackOf(1000), last = trackOf(1000);
    const auto document =
        QMSoundDocument::documentFromTracks({first, last}, {}, {}, {{"A", 100}, {"B", 500}, {"C", 900}});
    const auto positions = [&] {
        std::vector<int64_t> positions;
        for (const QMMarker &marker : document->markers()->markers())
            positions.push_back(marker.position);
        return positions;
    };
    // The two tracks have the same length, so what decides is which of them is edited: a cut in
    // the first leaves the markers alone, while one in the last moves them.
    first->sound()->setSelection({200, 300});
    first->clear();
    EXPECT_THAT(positions(), ElementsAre(100, 500, 900)) << "another track leads them";
    // The cut takes out 400 to 600. The marker at 500 goes with its sound, and the one at 900
    // moves forward by 200 to 700.
    last->sound()->setSelection({400, 600});
    last->clear();
    EXPECT_THAT(positions(), ElementsAre(100, 700));
    document->undoManager()->breakGroup();
    // 200 frames are replaced by 400. Inside them positions are stretched, so 100 becomes 200, and
    // behind them they move by the difference, so 700 becomes 900.
    last->sound()->setSelection({0, 200});
    ASSERT_TRUE(
        last->replace(last->sound()->selection(), {dataOf<int16_t>(std::vector<int16_t>(400))}, "Stretch"));
    EXPECT_THAT(positions(), ElementsAre(200, 900)) << "twice as slow";
    undoAll(*document);
    EXPECT_THAT(positions(), ElementsAre(100, 500, 900));
    closeAll();
}

TEST(QMSoundDocument, LeavesMarkersThatLieBehindTheEditedSound) {
    platform::UserDefaults::standard().setValue("QMSmartEdit", false);
    const auto speech = trackOf(5000), music = trackOf(1400);
    const QMMarkerList::Markers chapters = {{"In", 100}, {"Theme", 900}, {"Out", 1400}, {"Guest", 1800}};
    const auto document = QMSoundDocument::documentFromTracks({speech, music}, {}, {}, chapters);
    // Parts the music at 1000 into two clips, so that a cut in the first can leave a gap before
    // the second.
    music->splitClip({1000, 1000});
    document->undoManager()->breakGroup();
    // The cut removes 400 frames from the first clip. Theme at 900 moves to 500 with its sound,
    // while Out at 1400 marks the end of the second clip, which stays in place.
    ASSERT_TRUE(music->clear({200, 600}));
    EXPECT_THAT(document->markers()->markers(), ElementsAre(QMMarker{"In", 100}, QMMarker{"Theme", 500},
                                                            QMMarker{"Out", 1400}, QMMarker{"Guest", 1800}))
        << "a gap keeps the second clip in its place";
    document->undoManager()->breakGroup();
    music->removeAllGaps();
    // Without the gap, a cut of 200 frames also moves what follows: Theme goes from 500 to 300 and
    // Out from 1400 to 1200. Guest at 1800 lies behind the end of the music and stays, although
    // the speech goes on there.
    ASSERT_TRUE(music->clear({200, 400}));
    EXPECT_THAT(document->markers()->markers(), ElementsAre(QMMarker{"In", 100}, QMMarker{"Theme", 300},
                                                            QMMarker{"Out", 1200}, QMMarker{"Guest", 1800}));
    undoAll(*document);
    EXPECT_EQ(document->markers()->markers(), chapters);
    closeAll();
}

TEST(QMSoundDocument, IsAsLongAsItsSound) {
    const auto document = QMSoundDocument::documentFromTracks({trackOf(100), trackOf(200, 5000)});
    EXPECT_EQ(document->length(), 5200);
    // Emptying the track leaves it at offset 5000, but without sound it no longer adds to the
    // length.
    document->tracks()[1]->sound()->selectAll();
    document->tracks()[1]->clear();
    EXPECT_EQ(document->length(), 100) << "wherever an empty track lies";
    closeAll();
}

/// With only one track that has sound, markers follow its edits.
TEST(QMSoundDocument, KeepsMarkersWithTheOnlyTrackThatHasSound) {
    platform::UserDefaults::standard().setValue("QMSmartEdit", false);
    const auto track = trackOf(1000);
    const auto document = QMSoundDocument::documentFromTracks({track}, {}, {}, {{"A", 100}, {"B", 900}});
    // The new track is empty, so it must not take over the lead of the markers from the one with
    // sound.
    platform::perform({.command = "newTrack:"}, document.get());
    ASSERT_EQ(document->tracks().size(), 2);
    // The marker at 100 lies in the cut and is removed, and the one at 900 moves to 500.
    track->sound()->setSelection({0, 400});
    track->clear();
    EXPECT_THAT(document->markers()->markers(), ElementsAre(QMMarker{"B", 500}));
    document->shiftTrack(track, 300);
    track->sound()->setSelection({0, 200});
    track->clear();
    EXPECT_THAT(document->markers()->markers(), ElementsAre(QMMarker{"B", 500 - 200}));
    // With all sound gone, the remaining marker lies in the cut as well and disappears.
    track->sound()->selectAll();
    track->clear();
    EXPECT_THAT(document->markers()->markers(), IsEmpty());
    closeAll();
}

TEST(QMSoundDocument, KeepsMarkersWhereAClipIsPartedAndJoined) {
    const auto track = trackOf(50'000);
    const auto document =
        QMSoundDocument::documentFromTracks({track}, {}, {}, {{"A", 20'000}, {"B", 30'000}});
    // The insertion point is exactly at marker A, the case in which it could go to either side of
    // the new gap. It has to stay where the gap begins.
    track->sound()->setSelection({20'000, 20'000});
    platform::perform({.command = "insertGap:"}, document.get());
    ASSERT_EQ(track->gaps().size(), 1);
    EXPECT_EQ(document->markers()->markers().front().position, track->gaps().front().position);
    // Joining the clips again at B must bring both markers back to where they were.
    track->sound()->setSelection({30'000, 30'000});
    platform::perform({.command = "mergeClip:"}, document.get());
    EXPECT_THAT(document->markers()->markers(), ElementsAre(QMMarker{"A", 20'000}, QMMarker{"B", 30'000}));
    closeAll();
}

TEST(QMSoundDocument, IsEditedWithoutSoundAsSoonAsSomethingCouldBeLost) {
    const auto document = QMSoundDocument::newDocument();
    EXPECT_TRUE(document->isUntouched());
    // A track without frames holds nothing that could be lost. The document is therefore not
    // edited, but it is no longer untouched either.
    document->addTrack(trackOf(0));
    EXPECT_FALSE(document->isEdited());
    EXPECT_FALSE(document->isUntouched());
    // Without this break, the undo below could take back the added track together with the title.
    document->undoManager()->breakGroup();
    document->setUndoMetadata({{"QMTitle", "Song"}});
    EXPECT_TRUE(document->isEdited());
    document->undoManager()->undo();
    EXPECT_FALSE(document->isEdited());
    document->markers()->addMarker({"Verse", 5});
    EXPECT_TRUE(document->isEdited());
    closeAll();
}

TEST(QMSoundDocument, CountsADifferentTempoAsAChange) {
    const auto document = QMSoundDocument::newDocument();
    document->addTrack(trackOf(100));
    // Clearing the undo steps and storing the present state as the saved one gives a clean start,
    // so that the tempo is the one difference.
    document->undoManager()->clear();
    document->setSaved(document->state());
    EXPECT_FALSE(document->isEdited());
    document->setBeats(133);
    EXPECT_TRUE(document->isEdited());
    // The tempo is passed on to the metadata of the track, too.
    EXPECT_EQ(document->tracks()[0]->metadata()->value("QMBeats").toInt(), 133);
    closeAll();
}

namespace {

/// A format whose reader waits until the test lets it go on.
struct SlowFormat : QMSoundFormat {
    QString formatName() const override { return "Slow"; }
    QString localizedFormatName() const override { return "Slow"; }
    QString defaultExtension() const override { return "slow"; }
    Properties properties() const override { return {.canWrite = false}; }

    struct Reader : QMSoundFormatReader {
        platform::Result<Tracks> readSoundFromFile(const QString &path, QVariantMap &,
                                                   QMProcessing &) override {
            most = std::max(most.load(), ++reading);
            // Waits in short sleeps on the thread that reads. The test sets and clears the flag
            // from its own thread, which is why it is atomic.
            while (held)
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            --reading;
            if (path.endsWith("bad.slow"))
                return platform::errorWithText("It is damaged");
            return Tracks{trackOf(100)};
        }
    };
    // Each call makes a new reader, so the counters can't be members of one.
    std::unique_ptr<QMSoundFormatReader> reader() const override { return std::make_unique<Reader>(); }

    // Shared by all readers: how many are at work now, the highest number so far, and whether they
    // have to wait.
    static inline std::atomic<int> reading = 0, most = 0;
    static inline std::atomic<bool> held = false;
};

} // namespace

TEST(QMSoundDocument, ReadsManyFilesAFewAtATimeWhileTheEditorGoesOn) {
    const auto format = std::make_shared<SlowFormat>();
    QMSoundFormatManager::sharedInstance().addFormat(format);
    const QTemporaryDir folder;
    // Has to be set before the first file is opened. Readers that finished at once might never
    // overlap, and their number would say nothing.
    SlowFormat::held = true;
    constexpr int Files = 50;
    // Weak pointers don't keep the documents alive, so the test can see at the end whether a
    // closed one was really freed.
    std::vector<std::weak_ptr<QMSoundDocument>> documents;
    for (int i = 0; i < Files; i++) {
        const QString path = folder.filePath(QString::number(i) + ".slow");
        ASSERT_TRUE(platform::writeFile(path, "x"));
        documents.push_back(QMSoundDocument::openFile(path));
    }
    // The readers that have started are all held, so their number rises to the limit and stays
    // there: one per physical core.
    EXPECT_TRUE(comesTrue([] { return SlowFormat::reading == platform::physicalCores(); }));
    // Made while files are still being read, which also shows that this thread isn't blocked by
    // them. As nothing was done in it, it has to give way once a file has opened.
    const auto untouched = QMSoundDocument::newDocument();
    // Closes a document while its file can't have been read yet, since the readers are still held.
    documents[Files - 1].lock()->close();
    SlowFormat::held = false;
    EXPECT_TRUE(comesTrue([&] { return !std::ranges::count(Documents::shared().all(), untouched); }))
        << "the user wanted a file";
    const auto ready = [] {
        return std::ranges::count_if(Documents::shared().all(), [](const auto &document) {
            return std::static_pointer_cast<QMSoundDocument>(document)->isReady();
        });
    };
    // Waiting for one more document at a time gives each of them the full patience of comesTrue,
    // instead of one time limit for 49 of them.
    for (int count = 1; count < Files; count++) // each file opens a window, which takes some time
        ASSERT_TRUE(comesTrue([&] { return ready() >= count; })) << count;
    EXPECT_EQ(SlowFormat::most, platform::physicalCores());
    // Fifty files less the one that was closed; the untouched document has gone as well.
    EXPECT_EQ(Documents::shared().all().size(), Files - 1);
    // The closed document must be freed too, so nothing left over from its loading may hold on to
    // it.
    EXPECT_TRUE(comesTrue([&] { return documents[Files - 1].expired(); }));

    const auto first = documents[0].lock();
    EXPECT_EQ(first->displayName(), "0") << "a format that can't be written leaves it without a file";
    // As the format can't be written, there is no file that the document could be saved to
    // unchanged, so it counts as edited from the start.
    EXPECT_TRUE(first->isEdited());
    closeAll();
    QMSoundFormatManager::sharedInstance().removeFormat(format);
}
