/*
 * Tests a sound editor by random edits without a screen. Each seed makes a document of smooth
 * tracks, performs edits alone or several at once, and checks after each turn that the selection
 * was kept and no track has got a jump. In the end everything is undone, redone, saved and opened
 * again, and each time the document is compared as lines of text. Edits may go on in the
 * background, so finish() has to run before any result is read. All choices come from one
 * generator, and the performed edits are printed for a seed that went wrong.
 */
#include "app/document/QMSoundDocument.h"
#include "app/shell/Documents.h"
#include "app/shell/Plugs.h"
#include "app/shell/QMVelmoraApplication.h"
#include "app/window/ClipMove.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/SampleSearch.h"
#include "framework/services/QMAccessController.h"
#include "framework/services/QMUndoManager.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "tests/driver/Dialogs.h"
#include "tests/driver/Lines.h"
#include "tests/support/SmartEdits.h"

#include <QCryptographicHash>
#include <QTemporaryDir>
#include <algorithm>
#include <cmath>
#include <iostream>
#include <random>

// The address sanitizer calls this function by its plain C name when the program starts. The
// option turns off its reports on memory that is allocated in one way and freed in another, such
// as by new and free().
extern "C" const char *__asan_default_options() { return "alloc_dealloc_mismatch=0"; }

namespace {

struct Command {
    const char *name;
    // Tells variants of a command apart that share a name, as for "mergeClip:".
    int tag = 0;
    bool asks = false;       ///< shows a form, which is accepted unchanged
    bool staysSmooth = true; ///< adds no jumps to a sound without any
};

// A command is picked by its index, so one that is listed twice comes up twice as often. Adding,
// removing or moving a line changes what each seed does.
const Command commands[] = {
    {"clear:"},
    {"cut:"},
    {"copy:"},
    {"paste:"},
    {"paste:"},
    {"pasteOver:", 0, true},
    {"silence:"},
    {"deleteAll:"},
    {"crop:", 0, false, false},
    {"insertGap:"},
    {"insertGap:"},
    {"mergeClip:", 0},
    {"mergeClip:", 1},
    {"mergeClip:", 2},
    {"newTrack:"},
    {"duplicateTrack:"},
    {"duplicateTrack:"},
    {"deleteTrack:"},
    {"convertToMono:"},
    {"convertToStereo:"},
    {"splitTrack:"},
    {"mergeTrack:"},
    {"shiftTrack:", 0, true},
    {"applyEnvelope:"},
    {"clearEnvelope:"},
    {"flattenTrack:"},
    {"flatten:"},
    {"reverse:"},
    {"phase:"},
    {"channelSwap:"},
    {"balance:", 0, true},
    {"amplify:", 0, true},
    {"normalize:", 0, true},
    {"echo:", 0, true, false}, // the echo is cut off at the end of its clip
    {"soundTouch:", 0, true},
    {"leftTransition:"},
    {"rightTransition:"},
    {"loopCrossfade:", 0, true, false},
    {"crossfade:", 0, true},
    {"generateSilence:"},
    {"interpolate:", 0, false, false}, // this and the next two may make a track begin loudly
    {"interpolateLeft:", 0, false, false},
    {"suppressDCOffset:", 0, false, false},
    {"suppressWhiteNoise:", 0, true},
    {"riaaPlayback:", 0, false, false}, // would ring on beyond the end of its clip
    {"fadeIn:", 0, false, false},
    {"fadeOut:", 0, false, false},
    {"waveform:", 0, true, false},
};

using State = QStringList;

/// Returns what users see and hear of a track, in lines that can be compared. Files may store integers as
/// floats.
State stateOf(const QMTrack &track) {
    const QMSoundData data = track.sound()->data();
    // Comparing floats makes the text independent of how the samples are stored.
    const platform::AudioBlock samples = floatSamples(data, {0, data.length()});
    QCryptographicHash hash(QCryptographicHash::Md5);
    for (int channel = 0; channel < samples.buffers().count(); channel++)
        hash.addData(QByteArrayView(samples.buffers().samples<char>(channel), data.length() * 4));
    State state{QString("%1 channels, %2 frames at %3, samples %4")
                    .arg(data.quality().channels())
                    .arg(data.length())
                    .arg(track.offset())
                    .arg(hash.result().toHex())};
    for (const auto &envelope : track.envelopes()) {
        QString points = "envelope";
        for (const QMVolume &point : envelope->volumes())
            points += QString(" %1:%2").arg(point.position).arg(point.volume);
        state += points;
    }
    QVariantMap metadata;
    // Only these entries count. Others may differ after undoing or opening without being reported.
    for (const char *key : {"name", "volume", "mute", "type", "QMGapsList"})
        metadata[key] = track.metadata()->value(key);
    // The map is sorted by its keys, so equal entries give equal text.
    return state << jsonText(metadata);
}

State stateOf(const QMSoundDocument &document) {
    State state;
    for (const auto &track : document.tracks())
        state += stateOf(*track);
    for (const QMMarker &marker : document.markers()->markers())
        state += QString("marker %1 at %2").arg(marker.name).arg(marker.position);
    return state;
}

/// Returns the first frame with a much larger step before it than the frames around it have, or -1.
int64_t jumpIn(const QMSoundData &data) {
    constexpr int64_t Around = 60;
    const int64_t length = data.length();
    const platform::AudioBlock samples = floatSamples(data, {0, length});
    // Sounds of up to 120 frames are too short to tell a jump from its surroundings.
    for (int channel = 0; channel < samples.buffers().count() && length > 2 * Around; channel++) {
        const float *frames = samples.buffers().samples<float>(channel);
        const auto step = [&](int64_t i) { return std::abs(frames[i] - frames[i - 1]); };
        for (int64_t i = 2; i < length - 2; i++) {
            if (step(i) < 0.01F)
                continue;
            float around = 0;
            // It starts at 1 at the earliest, since step() reads the frame before. The steps right
            // beside the one in question are left out, as they may belong to the same jump.
            for (int64_t k = std::max<int64_t>(i - Around, 1); k < std::min(i + Around, length); k++)
                if (std::abs(k - i) > 1)
                    around = std::max(around, step(k));
            // The limit grows with the sound: where steps of 0.005 are usual, one above 0.03 is a
            // jump, and among steps of 0.02 it takes more than 0.09.
            if (step(i) > 0.01F + 4 * around)
                return i;
        }
    }
    return -1;
}

/// Performs random edits as a user might, and checks their results.
class RandomEdits {
public:
    // Three of four runs stay smooth: they leave out the commands that may add jumps, and only
    // they are checked for jumps.
    RandomEdits(unsigned seed, Dialogs &dialogs, const QString &folder) :
        _random(seed), _dialogs(dialogs), _path(folder + "/edits.velm"), _staysSmooth(below(4) > 0) {
        setSmartEdits(20);
        // The sample size is picked once, so all tracks of the document share it.
        const int bytes = std::array{2, 3, 4}[size_t(below(3))];
        QMSoundDocument::Tracks tracks;
        for (int64_t count = 1 + below(3); count > 0; count--)
            tracks.push_back(smoothTrack(bytes, int(1 + below(2))));
        QMMarkerList::Markers markers;
        for (int64_t i = below(5); i > 0; i--)
            markers.push_back({QString::number(i), below(40'000)});
        _document = QMSoundDocument::documentFromTracks(tracks, {}, {}, markers);
        finish();
    }
    // Dialogs and background work are shared with the next run, so nothing of this one may be left
    // when its document goes away.
    ~RandomEdits() {
        _document->close();
        finish();
    }

    /// Returns what is wrong, or an empty text.
    QString run() {
        const State before = stateOf(*_document);
        // Up to 8 turns. Three of four perform a single edit, and the others start 2 to 7 without
        // waiting in between. Only a single edit may show a form.
        for (int64_t turns = 1 + below(8); turns > 0; turns--) {
            const int64_t atOnce = below(4) ? 1 : 2 + below(6);
            for (int64_t i = 0; i < atOnce; i++)
                edit(atOnce == 1);
            const Selected selected = atOnce > 1 ? selectMeanwhile() : Selected();
            finish();
            // An edit may have deleted the track, so its place in the document is checked before
            // its selection. When selectMeanwhile() changed nothing, there is nothing to compare.
            if (const auto &[track, saved] = selected;
                _document->indexOf(track) >= 0 && track->sound()->selection() != saved->range)
                return "what was selected last is no longer selected";
            if (const QString jump = findJump(); _staysSmooth && !jump.isEmpty())
                return jump;
        }
        const State after = stateOf(*_document);
        // Each step has to be finished before canUndo() is asked again, as undoing may also go on
        // in the background.
        while (_document->undoManager()->canUndo() && _document->undoManager()->undo())
            finish();
        if (const QString wrong = difference(before, stateOf(*_document)); !wrong.isEmpty())
            return "undone: " + wrong;
        // Besides checking redo, this brings back the state that is then saved and compared with
        // the opened file.
        while (_document->undoManager()->canRedo() && _document->undoManager()->redo())
            finish();
        if (const QString wrong = difference(after, stateOf(*_document)); !wrong.isEmpty())
            return "redone: " + wrong;
        return saveAndOpen(after);
    }

    const QStringList &done() const { return _done; }

private:
    using Selected = std::pair<std::shared_ptr<QMTrack>, std::shared_ptr<const QMSavedSelection>>;

    // Returns a number from 0 to end - 1, and 0 if `end` is 0 or less, so an empty sound causes no
    // division by zero. Each call advances the generator, so an added or removed call changes all
    // later choices of a seed.
    int64_t below(int64_t end) { return int64_t(_random() % uint64_t(std::max<int64_t>(end, 1))); }

    /// Returns a track that begins and ends in silence, since only cuts may leave a jump.
    std::shared_ptr<QMTrack> smoothTrack(int bytes, int channels) {
        const int64_t length = 20'000 + below(40'000);
        std::vector<float> samples;
        // The tones lie between 20 and 79 Hz and between 80 and 199 Hz. Their steps stay below
        // 0.006 from frame to frame, less than the 0.01 from which jumpIn() starts to look.
        const double low = 20 + double(below(60)), high = 80 + double(below(120));
        for (int64_t i = 0; i < length; i++)
            for (int channel = 0; channel < channels; channel++) {
                // This is the time times 2 pi, so that a frequency times it is a phase. `ends`
                // fades the first and last 2000 frames: it is 0 at frame 0, 0.25 at frame 500 and
                // 0 again at the last frame.
                const double seconds = double(i) / 44100 * 2 * M_PI,
                             ends = std::min({1.0, double(i) / 2000, double(length - 1 - i) / 2000});
                // The channel shifts the phase of the low tone, so that the two sides differ and
                // mixing or exchanging them shows. The 0.05 is a constant offset, and the peak
                // stays below 0.4.
                samples.push_back(float(ends * (0.25 * std::sin(low * seconds + channel) +
                                                0.1 * std::sin(high * seconds) + 0.05)));
            }
        const QMSoundQuality floats(44100, 4, channels);
        const auto sound = QMSound::soundWithData(QMSoundData::store(floats, samples.data(), length));
        const auto track =
            QMTrack::trackForSound(*sound->convertToQuality(QMSoundQuality(44100, bytes, channels)));
        // Half of the tracks or slightly more begin at 0, the others up to 9999 frames later.
        track->setOffset(below(2) * below(10'000));
        return track;
    }

    /// Returns a random place in or around a track. It lies at the end of a clip or far from one, so that
    /// edits have enough room to fade.
    int64_t place(const QMTrack &track) {
        constexpr int64_t Room = 1500;
        const QMTrackContent content = track.content();
        std::vector<int64_t> ends;
        for (const QMClip &clip : content.clips())
            ends.insert(ends.end(), {clip.start, clip.end});
        // One of four places is exactly the start or end of a clip.
        if (below(4) == 0)
            return ends[size_t(below(int64_t(ends.size())))];
        // Places may lie up to 4000 frames behind the end of the track. With a clip from 0 to
        // 30'000, 31'000 is moved back to 30'000, while 32'000 is kept.
        const int64_t place = below(content.data.length() + 4000);
        for (const int64_t end : ends)
            if (std::abs(place - end) < Room)
                return end;
        return place;
    }

    void select(const std::shared_ptr<QMTrack> &track) {
        // One of four selections is only a position. `to` may also lie before `from`.
        const int64_t from = place(*track), to = below(4) ? place(*track) : from;
        // One of six selections covers a single channel: bit 1 stands for the first and bit 2 for
        // the second.
        const uint16_t mask = below(6) ? uint16_t(QMSoundSelection::AllChannels) : uint16_t(1 + below(2));
        // A range shorter than the room that edits need for fading becomes a position too.
        track->sound()->setSelection({from, std::abs(from - to) < 1500 ? from : to, mask});
        _done += QString("select %1 %2 %3 in track %4")
                     .arg(from)
                     .arg(to)
                     .arg(mask)
                     .arg(_document->indexOf(track) + 1);
    }

    /// Changes the selection while edits may still be running.
    Selected selectMeanwhile() {
        const auto track = _document->currentTrack();
        const QMSoundSelection before = track->sound()->selection();
        select(track);
        // An unchanged selection would not show whether the running edits respect a new one, so it
        // isn't checked.
        if (track->sound()->selection() == before)
            return {};
        return {track, track->sound()->saveSelection()};
    }

    void edit(bool mayAsk) {
        const auto &tracks = _document->tracks();
        const auto track = tracks[size_t(below(int64_t(tracks.size())))];
        // Commands are sent to the document, not to a track, so the chosen track has to be the
        // current one first.
        _document->setCurrentTrack(track);
        // In one of five edits the selection stays as earlier edits left it.
        if (below(5) > 0)
            select(track);
        if (below(6) == 0)
            return moveClip(*track);
        const Command &command = commands[size_t(below(std::size(commands)))];
        // The edit is dropped, not replaced by another, so a turn may do less than planned. A form
        // can't be answered while further edits are being started.
        if ((command.asks && !mayAsk) || (_staysSmooth && !command.staysSmooth))
            return;
        // An empty map accepts the form as it is. The null value is for commands that show none.
        _dialogs.give(command.asks ? QVariant(QVariantMap()) : QVariant());
        const auto state = platform::perform({.command = command.name, .tag = command.tag}, _document.get());
        // Commands that were not enabled are left out of the list, so it only names what was
        // really performed.
        if (state == platform::CommandState::Enabled)
            _done += QString("do %1 %2%3").arg(command.name).arg(command.tag).arg(mayAsk ? "" : " at once");
    }

    void moveClip(QMTrack &track) {
        // While other edits are still at work, nothing is moved. changeGap() then returns at once
        // as well.
        if (below(2) || _document->accessController()->beingAccessed())
            return changeGap(track);
        const QMTrackContent content = track.content();
        // The wish goes up to 40'000 frames to either side, and possible() turns it into a shift
        // that the neighbouring clips allow.
        const int64_t frame = below(content.data.length()), wanted = below(80'000) - 40'000;
        if (!content.canMoveClip(frame, true))
            return;
        const ClipMove move(content, frame);
        _done += QString("move the clip at %1 by %2").arg(frame).arg(move.possible(wanted));
        move.apply(track, move.possible(wanted));
    }

    void changeGap(QMTrack &track) {
        const std::vector<QMGap> gaps = track.gaps();
        if (gaps.empty() || _document->accessController()->beingAccessed())
            return;
        // The reference points into the local copy of the gaps, so it stays valid while the track
        // changes its own.
        const QMGap &gap = gaps[size_t(below(int64_t(gaps.size())))];
        // One of three changes closes the gap altogether.
        const int64_t length = below(3) ? below(5000) : 0;
        _done += QString("a gap at %1 of %2 gets %3").arg(gap.position).arg(gap.length).arg(length);
        track.resizeGap(gap, length);
    }

    void finish() {
        // Goes round again as long as one of the three had something to do. The order matters:
        // background work may wait for a dialog, so dialogs are answered first, and they are given
        // up only when nothing else moves.
        do
            QCoreApplication::processEvents();
        while (_dialogs.answerNext() || platform::waitForBackground() || _dialogs.giveUp());
        // Otherwise the next edit could join this one's undo step.
        _document->undoManager()->breakGroup();
    }

    QString findJump() const {
        for (const auto &track : _document->tracks())
            if (const int64_t jump = jumpIn(track->sound()->data()); jump >= 0)
                return QString("track %1 jumps at %2, with clips%3")
                    .arg(_document->indexOf(track) + 1)
                    .arg(jump)
                    .arg(clipsOf(*track));
        return {};
    }

    static QString clipsOf(const QMTrack &track) {
        QString clips;
        for (const QMClip &clip : track.content().clips())
            clips += QString(" %1-%2").arg(clip.start).arg(clip.end);
        return clips;
    }

    // value() gives an empty text behind the end of a list, so a missing or additional line counts
    // as a difference too.
    static QString difference(const State &expected, const State &found) {
        for (qsizetype i = 0; i < std::max(expected.size(), found.size()); i++)
            if (expected.value(i) != found.value(i))
                return expected.value(i) + "\n   became " + found.value(i);
        return {};
    }

    QString saveAndOpen(const State &expected) {
        const auto format = QMSoundFormatManager::sharedInstance().formatForExtension("velm");
        _document->saveWith(_path, Document::SaveKind::SaveAs, {format});
        // The file has to be written completely before it is opened.
        finish();
        const auto opened = QMSoundDocument::openFile(_path);
        if (!opened)
            return "not saved";
        finish();
        const QString wrong = difference(expected, stateOf(*opened));
        // The opened document is a second one beside _document, so it is closed here on its own.
        opened->close();
        return wrong.isEmpty() ? QString() : "opened: " + wrong;
    }

    // Has to stay above _staysSmooth: members are initialised in this order, and that one is
    // already drawn from the generator.
    std::mt19937_64 _random;
    Dialogs &_dialogs;
    const QString _path;
    const bool _staysSmooth;
    std::shared_ptr<QMSoundDocument> _document;
    // What was performed, in order, for the report on a failed seed.
    QStringList _done;
};

} // namespace

/// fuzz-edits [FIRST [COUNT]]: runs the edits of these seeds, and prints those that led to a wrong result.
int main(int argc, char **argv) {
    // Must outlive main(), since settings are written until the program ends.
    static const QTemporaryDir home;
    // These have to be set before the application exists, so that its settings, cache and state go
    // to the temporary folder and not to those of the user.
    for (const char *folder : {"XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_STATE_HOME"})
        qputenv(folder, home.path().toUtf8());
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QMVelmoraApplication application(argc, argv);
    // Each run closes its document, and that must not end the program before the next seed.
    QMVelmoraApplication::setQuitOnLastWindowClosed(false);
    loadPlugs();

    const unsigned first = argc > 1 ? unsigned(std::atoi(argv[1])) : 1;
    const unsigned count = argc > 2 ? unsigned(std::atoi(argv[2])) : 1;
    int failures = 0;
    Dialogs dialogs;
    for (unsigned seed = first; seed < first + count; seed++) {
        // The edits are destroyed at the end of each round, which closes their document before the
        // next seed starts.
        RandomEdits edits(seed, dialogs, home.path());
        const QString wrong = edits.run();
        if (wrong.isEmpty())
            continue;
        failures++;
        std::cout << "Seed " << seed << ": " << wrong.toStdString() << "\n  after "
                  << edits.done().join("\n  then ").toStdString() << std::endl;
    }
    std::cout << count - unsigned(failures) << " of " << count << " runs were right." << std::endl;
    platform::finishBackground(10);
    // An exit status keeps only 8 bits, so 256 failures would look like success without the limit.
    return std::min(failures, 100);
}
