#include "app/document/QMClipboardCommands.h"

#include "app/document/QMPasteOver.h"
#include "app/document/TrackEdits.h"
#include "app/document/UndoStep.h"
#include "framework/base/QMPasteboard.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackPiece.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMUndoManager.h"
#include "platform/events/Threads.h"

#include <algorithm>
#include <cmath>

using Piece = std::shared_ptr<const QMTrackPiece>;

const platform::CommandTable &QMClipboardCommands::commands() const {
    static const auto table = platform::CommandTable()
                                  .add("cut:", &QMClipboardCommands::cut)
                                  .add("copy:", &QMClipboardCommands::copy)
                                  .add("cutToNew:", &QMClipboardCommands::cutToNew)
                                  .add("copyToNew:", &QMClipboardCommands::copyToNew)
                                  .add("paste:", &QMClipboardCommands::paste)
                                  .add("pasteToNew:", &QMClipboardCommands::pasteToNew)
                                  .add("pasteOver:", &QMClipboardCommands::pasteOver);
    return table;
}

bool QMClipboardCommands::validate(platform::CommandItem &item) {
    const auto track = _document.currentTrack();
    if (!track)
        return false;
    if (item.command.startsWith("paste"))
        return QMPasteboard::sharedInstance().hasObjectForKey("QMSoundObject");
    return !track->sound()->selection().isEmpty();
}

// --- Copying and cutting

/// Returns the markers in a range, counted from its start. One at its end belongs to what is behind it, and
/// only comes along with the whole sound. Returns none for tracks that the markers don't follow.
static QMMarkerList::Markers markersIn(const QMSoundSelection &range, const QMSoundDocument &document,
                                       const std::shared_ptr<QMTrack> &track) {
    if (track != markerTrack(document.tracks()))
        return {};
    const QMSoundSelection timeline = range.shiftedBy(track->offset());
    const bool isWhole = range.length() == track->sound()->length();
    QMMarkerList::Markers markers =
        document.markers()->markersFrom(timeline.start(), isWhole ? timeline.end() : timeline.end() - 1);
    for (QMMarker &marker : markers)
        marker.position -= timeline.start();
    return markers;
}

void QMClipboardCommands::take(const QString &taskName, const Use &use, const Cleared &cleared) {
    const auto edit = [=, this](const auto &track, const QMSoundSelection &range,
                                QMProcessing &task) -> platform::Result<> {
        auto piece = track->copy(range, &task);
        if (!piece)
            return piece.error();
        platform::inMain([&] {
            piece->markers = markersIn(range, _document, track);
            use(*track, *piece);
        });
        if (!cleared)
            return {};
        platform::Result<> result = track->clear(range, &task, tr("Cut"));
        if (result)
            platform::inMain([&] { cleared(track); });
        return result;
    };
    _document.editAtOnce(_document.currentTrack(), taskName, edit, bool(cleared));
}

/// Returns over how many seconds an edit fades on each side.
static double margin(const QMTrack &track) {
    return double(track.smartEditLength()) / track.sound()->quality().rate();
}

static void putOnClipboard(const QMTrack &track, const QMTrackPiece &piece) {
    QMPasteboard::sharedInstance().addObjects(
        {{"QMSoundObject", QVariant::fromValue<Piece>(std::make_shared<QMTrackPiece>(piece))},
         {"QMSoundObjectExtra", margin(track)}});
}

static Piece clipboard() {
    return QMPasteboard::sharedInstance().sharedObjects()["QMSoundObject"].value<Piece>();
}

void QMClipboardCommands::copy() {
    QMPasteboard::sharedInstance().clear();
    _cut.reset();
    take(tr("Copy selection to clipboard"), putOnClipboard);
}

void QMClipboardCommands::cut() {
    QMPasteboard::sharedInstance().clear();
    const auto cut = std::make_shared<Cut>();
    const auto use = [=, this](const QMTrack &track, const QMTrackPiece &piece) {
        putOnClipboard(track, piece);
        cut->piece = clipboard();
        cut->content = track.content();
        cut->markers = _document.markers()->markers();
    };
    take(tr("Cut"), use, [=, this](const std::shared_ptr<QMTrack> &track) {
        if (track->sound()->isChosenSince()) // the piece comes where the user has clicked meanwhile
            return;
        cut->track = track;
        cut->place = track->sound()->selection();
        cut->state = _document.undoManager()->state();
        _cut = cut;
    });
}

static std::shared_ptr<QMTrack> trackOf(const QMTrackPiece &piece) {
    const auto track = QMTrack::trackForSound(QMSound::soundWithQuality(piece.data.quality()));
    [[maybe_unused]] const auto filled = track->replace({}, piece, {}); // never fails with all channels
    return track;
}

void QMClipboardCommands::openAsDocument(const QMTrackPiece &piece) const {
    QMSoundDocument::documentFromTracks({trackOf(piece)}, {}, {{key::BitDepth, _document.bits()}},
                                        piece.markers);
}

void QMClipboardCommands::copyToNew() {
    take(tr("Copy"), [this](const auto &, const QMTrackPiece &piece) { openAsDocument(piece); });
}

void QMClipboardCommands::cutToNew() {
    const auto use = [this](const auto &, const QMTrackPiece &piece) { openAsDocument(piece); };
    take(tr("Copy"), use, [](const auto &) {});
}

// --- Pasting

/// Returns false if the copy was made for fades of another length than the track's, and the user therefore
/// doesn't want to paste it.
static bool hasFittingMargin(const QMTrack &track) {
    const double copied = QMPasteboard::sharedInstance().sharedObjects()["QMSoundObjectExtra"].toDouble();
    return std::abs(copied - margin(track)) <= 0.002 ||
           QMErrorPresenter::doContinue(
               QMClipboardCommands::tr("Smart edits have changed since this sound was copied. Paste anyway?"),
               QMClipboardCommands::tr("The copy carries another margin for cross-fades than this track "
                                       "uses. Its ends may be audible. Copy the sound again to avoid this."));
}

bool QMClipboardCommands::comesBack(const Piece &piece, const std::shared_ptr<QMTrack> &track,
                                    const QMSoundSelection &place) const {
    return _cut && _cut->piece == piece && _cut->track == track && _cut->place == place &&
           _cut->state == _document.undoManager()->state() &&
           piece->data.quality() == track->sound()->quality(); // otherwise pasting takes time
}

/// Pastes the piece that was cut, and then corrects what the cut has changed beside it.
platform::Result<> QMClipboardCommands::putBack(const QMSoundSelection &place, QMProcessing &task) const {
    platform::Result<> pasted = {};
    QMTrack &track = *_cut->track;
    const int64_t start = place.start() + track.offset() - _cut->content->offset;
    editAsOneStep(track, tr("Paste"), [&] {
        pasted = track.paste(place, *_cut->piece, &task);
        if (!pasted)
            return;
        track.setContent(*_cut->content, {start, start + _cut->piece->length(), place.mask()}, {});
        _document.markers()->replaceMarkersWith(_cut->markers);
    });
    return pasted;
}

void QMClipboardCommands::paste() {
    // Keeps the document alive if the user closes it instead of answering.
    const auto document = _document.shared_from_this();
    const auto track = _document.currentTrack();
    const Piece piece = clipboard();
    if (!hasFittingMargin(*track))
        return;
    const auto edit = [=, this](const auto &, const QMSoundSelection &range, QMProcessing &task) {
        const bool isBack = platform::inMain([&] {
            if (!comesBack(piece, track, range))
                _cut.reset();
            return bool(_cut);
        });
        const platform::Result<> pasted = isBack ? putBack(range, task) : track->paste(range, *piece, &task);
        if (!track->sound()->isChosenSince())
            platform::inMainAfter(0, [this, document] { Q_EMIT _document.pasted(); });
        return pasted;
    };
    piece->data.quality() == track->sound()->quality()
        ? _document.editAtOnce(track, tr("Paste from clipboard"), edit)
        : _document.editInBackground(track, tr("Paste from clipboard"), edit);
}

/// Returns the piece as samples of this quality.
static platform::Result<QMTrackPiece> converted(const QMTrackPiece &piece, const QMSoundQuality &quality,
                                                QMProcessing &task) {
    const auto sound = QMSound::soundWithData(piece.data)->convertToQuality(quality, &task);
    if (!sound)
        return sound.error();
    const double ratio = quality.rate() / piece.data.quality().rate();
    QMTrackPiece converted{(*sound)->data(), scaledPosition(piece.before, ratio),
                           scaledPosition(piece.after, ratio)};
    converted.markers = QMMarkerList::scaledMarkers(piece.markers, ratio);
    return converted;
}

void QMClipboardCommands::addAsTrack(const QMTrackPiece &piece, int64_t position) const {
    const auto track = trackOf(piece);
    track->setOffset(position);
    QMMarkerList::Markers markers = piece.markers;
    for (QMMarker &marker : markers)
        marker.position += position;
    _document.addTrack(track);
    _document.markers()->replaceMarkers(markers, markers); // another track may have the same ones
    _document.undoManager()->setName(tr("Paste to New Track"));
}

void QMClipboardCommands::pasteToNew() {
    const auto current = _document.currentTrack();
    const Piece piece = clipboard();
    QMSoundQuality quality = current->sound()->quality();
    // A stereo piece that is pasted beside a mono track stays stereo.
    quality.setChannels(std::max(quality.channels(), piece->data.quality().channels()));
    const int64_t position = current->sound()->safeSelection().start();
    const auto edit = [=, this](const auto &, const QMSoundSelection &, QMProcessing &task) {
        return useInMain(converted(*piece, quality, task),
                         [&](const QMTrackPiece &fitting) { addAsTrack(fitting, position); });
    };
    piece->data.quality() == quality ? _document.editAtOnce(current, tr("Copy Sound"), edit)
                                     : _document.editInBackground(current, tr("Copy Sound"), edit);
}

void QMClipboardCommands::pasteOver() {
    const auto mix = [track = _document.currentTrack(), piece = clipboard()](QMSoundDocument &document,
                                                                             const QVariantMap &settings) {
        const auto edit = [=](const auto &, const QMSoundSelection &range, QMProcessing &task) {
            return pasteOverRange(*track, range, *piece, settings, task);
        };
        document.editInBackground(track, tr("Paste Over"), edit, true);
    };
    _document.ask(new QMPasteOverController, mix);
}
