/*
 * Lets a simulated user edit a document at random and then undoes every step, comparing the whole
 * content with what it was before that step. User chooses and performs the actions, contentOf
 * turns the document into comparable text, and the test keeps a list of steps that it walks
 * backwards. Afterwards it redoes everything and expects the final content again. All choices come
 * from one seeded generator, so a seed that fails can be run again.
 */
#include "tests/app/document/Editing.h"

#include "framework/services/QMUndoableMutableDictionary.h"
#include "tests/support/Hands.h"

#include <QCryptographicHash>
#include <gtest/gtest.h>

using Tracks = QMSoundDocument::Tracks;

namespace {

/// Returns everything that a file would store of a document.
QStringList contentOf(const QMSoundDocument &document) {
    QStringList lines;
    const auto add = [&](const auto &...values) {
        QString line;
        // QDebug prints maps, byte arrays and numbers alike and puts spaces between them, so 1 and
        // 23 can't be mistaken for 12 and 3.
        QDebug stream(&line);
        (stream << ... << values);
        lines += line;
    };
    for (const auto &track : document.tracks()) {
        const QMTrackContent content = track->content();
        std::vector<std::byte> samples(size_t(content.data.length() * content.data.quality().sample()));
        content.data.read(samples.data(), 0, content.data.length());
        // A digest stands for the samples, which keeps the text short when a comparison fails.
        add(content.offset, content.data.length(), content.data.quality().channels(),
            QCryptographicHash::hash(
                {reinterpret_cast<const char *>(samples.data()), qsizetype(samples.size())},
                QCryptographicHash::Md5));
        for (const auto &envelope : content.envelopes)
            for (const QMVolume &point : envelope.points)
                add(envelope.kind.type, point.position, point.volume);
        add(track->metadata()->objects());
    }
    for (const QMMarker &marker : document.markers()->markers())
        add(marker.name, marker.position, marker.colorIndex);
    add(document.metadata());
    return lines;
}

/// Performs random commands and changes that a user could choose.
class User {
public:
    // Shares ownership of the track, so that it can still be asked for its selection after a later
    // command has removed it from the document.
    struct Selected {
        std::shared_ptr<QMTrack> track;
        QMSoundSelection range;
    };
    User(QMSoundDocument &document, unsigned seed) : _document(document), _random(seed) {}

    // Performs one action and returns its name for messages. Two rules come before the random
    // choice, since 200 steps of pasting and duplicating could make the document ever larger: a
    // long one is cropped to less than 1000 frames, and more than five tracks are flattened.
    QString act() {
        const Tracks &tracks = _document.tracks();
        if (_document.length() > 60'000 && _document.currentTrack()->sound()->length() > 2000) {
            select(1000);
            perform(_document, "crop:");
            return "crop:";
        }
        if (tracks.size() > 5) {
            // Nothing is selected here, so selected() still tells of an earlier action. The test
            // doesn't compare the selection after "flatten:", so this doesn't matter.
            perform(_document, "flatten:");
            return "flatten:";
        }
        _document.setCurrentTrack(tracks[below(tracks.size())]);
        select(_document.currentTrack()->sound()->length() + 1);
        // Commands that are listed more than once are chosen more often.
        static const QStringList commands = {
            "cut:",           "cut:",           "paste:",       "paste:",
            "paste:",         "pasteToNew:",    "clear:",       "deleteAll:",
            "silence:",       "convertToMono:", "splitTrack:",  "convertToStereo:",
            "mergeTrack:",    "flattenTrack:",  "flatten:",     "applyEnvelope:",
            "clearEnvelope:", "newTrack:",      "deleteTrack:", "duplicateTrack:",
            "insertGap:",     "insertGap:",     "mergeClip:",   "addMarker:",
            "copy:",          "cutToNew:"};
        // The eight numbers behind the list stand for the cases of change(). With 26 commands, a
        // choice of 30 leads to change(4).
        const auto choice = qsizetype(below(size_t(commands.size()) + 8));
        if (choice < commands.size()) {
            perform(_document, commands[choice], int(below(3)));
            return commands[choice];
        }
        change(int(choice - commands.size()));
        perform(_document, {});
        return "change " + QString::number(choice - commands.size());
    }

    /// Returns the track and range that the last command worked on.
    const Selected &selected() const { return _selected; }

private:
    // The end must not be 0, as it is the divisor. The result lies between 0 and end - 1.
    size_t below(size_t end) { return _random() % end; }

    // Selects a random range in the current track, shorter than the given number of frames. A
    // quarter of the ranges are empty, and a fifth cover just one channel. The end is held within
    // the sound: with 1000 frames, a start of 900 and a length of 300 give 900 to 1000.
    void select(int64_t most) {
        const auto sound = _document.currentTrack()->sound();
        const auto start = int64_t(below(size_t(sound->length()) + 1));
        const auto length = below(4) == 0 ? 0 : int64_t(below(size_t(most)));
        const uint16_t mask = below(5) == 0 ? uint16_t(1 + below(2)) : QMSoundSelection::AllChannels;
        sound->setSelection({start, std::min(start + length, sound->length()), mask});
        // Takes the selection from the sound instead of the requested values, so that the test
        // later compares with what the sound really held.
        _selected = {_document.currentTrack(), sound->selection()};
    }

    void change(int what) {
        const auto track = _document.currentTrack();
        const auto place = int64_t(below(5000));
        switch (what) {
        case 0:
            return _document.shiftTrack(track, place - 2500);
        case 1:
            return _document.moveTrack(track, int(below(_document.tracks().size())));
        case 2:
            return track->setName(QString::number(place));
        case 3:
            return track->metadata()->setValue("volume", double(place) / 5000);
        // The remainder allows every position from 0 up to and including the end of the sound.
        case 4:
            return track->volumes()->addVolume({place % (track->sound()->length() + 1), 0.25F});
        case 5:
            return track->pannings()->addVolume({place % (track->sound()->length() + 1), -0.25F});
        case 6:
            // Without a gap nothing happens, and the test then expects that neither the undo state
            // nor the content has changed.
            if (!track->gaps().empty())
                track->resizeGap(track->gaps().front(), place);
            return;
        default:
            return _document.setUndoMetadata({{"QMTitle", QString::number(place)}, {"QMBitdepth", 16}});
        }
    }

    QMSoundDocument &_document;
    std::mt19937 _random;
    Selected _selected;
};

TEST(Undo, LeadsBackThroughAllThatAUserDid) {
    // Far more than the 200 steps below, so that the oldest ones are still there at the end.
    platform::UserDefaults::standard().setValue("QMUndoDepth", 100'000);
    // Undoing one of these commands also restores the selection.
    const QStringList edits = {"cut:", "paste:", "clear:", "silence:", "crop:", "deleteAll:"};
    // Other seeds can be given in the environment, separated by spaces. Odd ones run with smart
    // edits set to 20, even ones with 0.
    const auto seeds = qEnvironmentVariable("SEEDS", "1 2").split(' ');
    for (const QString &seed : seeds) {
        setSmartEdits(seed.toInt() % 2 ? 20 : 0);
        const auto track = trackOf(noise(20'000, 2, seed.toUInt()));
        const auto other = trackOf(noise(10'000, 1, seed.toUInt() + 1));
        other->setOffset(3000);
        const auto document = QMSoundDocument::documentFromTracks({track, other}, {}, {}, {{"A", 5000}});
        // Marks the starting state as saved, so that the document must count as unedited once
        // everything is undone.
        document->setSaved(document->state());

        struct Step {
            QString action;
            QStringList before;
            User::Selected selected;
        };
        std::vector<Step> steps;
        User user(*document, seed.toUInt());
        QStringList content = contentOf(*document);
        for (int i = 0; i < 200; i++) {
            const qint64 state = document->undoManager()->state();
            const QString action = user.act();
            const QStringList now = contentOf(*document);
            // Only actions that moved the undo manager to another state become steps. Any other,
            // such as "copy:", must leave the content as it was, or the user couldn't get back.
            if (document->undoManager()->state() != state)
                steps.push_back({action, content, user.selected()});
            else
                ASSERT_EQ(now, content) << action.toStdString() << " can't be undone";
            content = now;
        }
        const QStringList edited = content;
        for (auto step = steps.rbegin(); step != steps.rend(); ++step) {
            ASSERT_TRUE(document->undoManager()->undo());
            const auto where = [&] {
                // Counts from 1 in the order in which the steps were made, though they are visited
                // backwards.
                return step->action.toStdString() + ", step " + std::to_string(steps.rend() - step) +
                       ", seed " + seed.toStdString();
            };
            ASSERT_EQ(contentOf(*document), step->before) << where();
            if (edits.contains(step->action))
                ASSERT_EQ(step->selected.track->sound()->selection(), step->selected.range) << where();
        }
        // There was one undo for each recorded step, so anything left over would mean that an
        // action had registered more than one.
        EXPECT_FALSE(document->undoManager()->canUndo());
        EXPECT_FALSE(document->isEdited());
        while (document->undoManager()->redo()) {}
        EXPECT_EQ(contentOf(*document), edited);
        closeAll();
        while (QWidget *alert = dialogInFront()) // mixes that are too loud show alerts
            click(alert, "OK");
    }
}

} // namespace
