#include "app/document/QMTrackCommands.h"

#include "app/document/QMDocumentPlayback.h"
#include "app/document/QMSoundDocument.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

#include <algorithm>
#include <optional>

using platform::CommandItem;

const platform::CommandTable &QMTrackCommands::commands() const {
    static const auto table = platform::CommandTable()
                                  .add("newTrack:", &QMTrackCommands::newTrack)
                                  .add("newMonoTrack:", &QMTrackCommands::newMonoTrack)
                                  .add("newStereoTrack:", &QMTrackCommands::newStereoTrack)
                                  .add("duplicateTrack:", &QMTrackCommands::duplicateTrack)
                                  .add("deleteTrack:", &QMTrackCommands::deleteTrack)
                                  .add("insertGap:", &QMTrackCommands::insertGap)
                                  .add("mergeClip:", &QMTrackCommands::mergeClip)
                                  .add("selectAll:", &QMTrackCommands::selectAll)
                                  .add("mapToAll:", &QMTrackCommands::mapToAll)
                                  .add("addMarker:", &QMTrackCommands::addMarker);
    return table;
}

enum MergedGap { Before = 0, After = 1, All = 2 };

/// Returns the gap beside the clip of a range, on the given side.
static std::optional<QMGap> gapBeside(const QMTrack &track, const QMSoundSelection &selection, int side) {
    const std::vector<QMGap> gaps = track.gaps();
    if (track.content().posInGap(selection.start()))
        return std::nullopt;
    if (side == After) {
        const auto after =
            std::ranges::find_if(gaps, [&](const QMGap &gap) { return gap.position >= selection.start(); });
        return after == gaps.end() ? std::nullopt : std::optional(*after);
    }
    const auto before = std::find_if(gaps.rbegin(), gaps.rend(),
                                     [&](const QMGap &gap) { return gap.end() <= selection.end(); });
    return before == gaps.rend() ? std::nullopt : std::optional(*before);
}

bool QMTrackCommands::validate(CommandItem &item) {
    const auto &command = item.command;
    const auto track = _document.currentTrack();
    if (command == "newTrack:" || command == "newMonoTrack:" || command == "newStereoTrack:")
        return true;
    if (command == "addMarker:")
        return track || _document.playback().isPlaying();
    if (!track)
        return false;
    if (command == "deleteTrack:" || command == "mapToAll:")
        return _document.tracks().size() >= 2;
    if (command == "mergeClip:")
        return item.tag == All ? !track->gaps().empty()
                               : gapBeside(*track, track->sound()->selection(), item.tag).has_value();
    if (command == "insertGap:")
        return track->sound()->length() > 0 &&
               !track->content().posInGap(track->sound()->selection().start());
    if (command == "selectAll:")
        return !track->extendedSelection().isEmpty();
    return track->sound()->length() > 0;
}

void QMTrackCommands::addEmptyTrack(int channels) {
    const QMSoundQuality quality(_document.rate(), _document.bytes(), channels);
    const auto track = QMTrack::trackForSound(QMSound::soundWithQuality(quality));
    _document.addTrack(track);
    _document.setCurrentTrack(track); // even while other work is running on the tracks
}

void QMTrackCommands::newTrack() {
    const auto track = _document.currentTrack();
    addEmptyTrack(track && track->sound()->quality().channels() == 1 ? 1 : 2);
}

/// Wraps a quick edit so that the main thread does it after waiting for running work.
template <class F> static QMSoundDocument::Edit inMain(F edit) {
    return [edit](const std::shared_ptr<QMTrack> &track, const QMSoundSelection &range, QMProcessing &) {
        platform::inMain([&] { edit(track, range); });
    };
}

/// Copies the track at once unless samples have to be converted, so that an undo right after it removes the
/// copy.
void QMTrackCommands::duplicateTrack() {
    const auto track = _document.currentTrack();
    const QMSoundQuality quality = track->sound()->quality();
    if (quality.rate() != _document.rate() || quality.bytes() != _document.bytes())
        return _document.copyTrack(track, _document.indexOf(track));
    const auto duplicate = [this](const auto &track, const QMSoundSelection &) {
        _document.addTrack(track->duplicateTrack(), _document.indexOf(track));
    };
    _document.editAtOnce(track, tr("Duplicate Track"), inMain(duplicate));
}

void QMTrackCommands::deleteTrack() {
    const auto remove = [this](const auto &track, const QMSoundSelection &) {
        // Removing the last track would close the document while it is being edited.
        if (_document.tracks().size() > 1)
            _document.removeTrack(track);
    };
    _document.editAtOnce(_document.currentTrack(), tr("Delete Track"), inMain(remove));
}

void QMTrackCommands::insertGap() {
    _document.editAtOnce(_document.currentTrack(), tr("Split Clip"),
                         inMain([](const auto &track, const auto &range) { track->splitClip(range); }));
}

void QMTrackCommands::mergeClip(const CommandItem &item) {
    const auto merge = [side = item.tag](const auto &track, const QMSoundSelection &range) {
        if (side == All)
            track->removeAllGaps();
        else if (const auto gap = gapBeside(*track, range, side))
            track->mergeClips(*gap);
    };
    _document.editAtOnce(_document.currentTrack(), tr("Merge Clip"), inMain(merge));
}

void QMTrackCommands::selectAll() {
    const auto track = _document.currentTrack();
    track->sound()->setSelection(track->extendedSelection());
}

/// Returns the part of a range of the timeline that lies in one clip, or else the end of the range.
static QMSoundSelection mapped(const QMTrack &track, int64_t start, int64_t length) {
    const int64_t from = start - track.offset(), to = from + length;
    QMSoundSelection first = track.extendSelection({from, from}, length);
    QMSoundSelection last = track.extendSelection({to, to}, length);
    first.setStart(from);
    last.setEnd(to);
    return first.length() > last.length() ? first : last;
}

void QMTrackCommands::mapToAll() {
    const QMSoundSelection selection = _document.currentTrack()->sound()->safeSelection();
    for (const auto &track : _document.tracks())
        track->sound()->setSelection(mapped(*track, selection.start(), selection.length()));
}

void QMTrackCommands::addMarker() {
    QMMarkerList &markers = *_document.markers();
    const auto isMarked = [&](int64_t place) { return !markers.markersFrom(place, place).empty(); };
    if (_document.playback().isPlaying()) {
        const int64_t heard = _document.playback().position();
        return isMarked(heard) ? void() : markers.addMarker(QMMarker::markerAt(heard));
    }
    const QMSoundSelection selection = _document.currentTrack()->sound()->safeSelection();
    QMMarkerList::Markers added;
    if (!isMarked(selection.start()))
        added.push_back(markers.markerAt(selection.start()));
    if (!selection.isEmpty() && !isMarked(selection.end()))
        added.push_back(QMMarker::markerAt(selection.end()));
    added.size() == 1 ? markers.addMarker(added.front()) : markers.addMarkers(added);
}
