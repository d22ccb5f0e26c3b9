#include "app/document/QMMixdownCommands.h"

#include "app/document/TrackEdits.h"
#include "app/document/UndoStep.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMUndoManager.h"
#include "framework/sources/QMEffectUnit.h"

#include <algorithm>

using Track = std::shared_ptr<QMTrack>;
using Tracks = QMSoundDocument::Tracks;

const platform::CommandTable &QMMixdownCommands::commands() const {
    static const auto table = platform::CommandTable()
                                  .add("mergeTrack:", &QMMixdownCommands::mergeTrack)
                                  .add("flatten:", &QMMixdownCommands::flatten)
                                  .add("flattenToNew:", &QMMixdownCommands::flattenToNew)
                                  .add("flattenTrack:", &QMMixdownCommands::flattenTrack)
                                  .add("applyEnvelope:", &QMMixdownCommands::applyEnvelope)
                                  .add("clearEnvelope:", &QMMixdownCommands::clearEnvelope);
    return table;
}

bool QMMixdownCommands::validate(platform::CommandItem &item) {
    const auto track = _document.currentTrack();
    if (item.command == "mergeTrack:") {
        const Tracks tracks = tracksToMerge();
        item.title = tracks.empty()           ? tr("Merge Tracks")
                     : tracks.back() == track ? tr("Merge with Previous Track")
                                              : tr("Merge with Next Track");
        return !tracks.empty();
    }
    if (item.command == "flatten:" || item.command == "flattenToNew:")
        return _document.length() > 0;
    if (!track || track->sound()->length() == 0)
        return false;
    if (item.command == "applyEnvelope:" && !canApplyPanning(*track))
        return !track->volumes()->listIsTrivial();
    return track->isShaped() || (item.command == "flattenTrack:" && !track->effects().empty());
}

// --- Several tracks

static int channelsOf(const QMTrack &track) { return track.sound()->quality().channels(); }

/// Returns the current track and a neighbour, in the order of the document. The neighbour is the track below,
/// unless only the one above has the same number of channels.
Tracks QMMixdownCommands::tracksToMerge() const {
    const Tracks &tracks = _document.tracks();
    const auto current = _document.currentTrack();
    const int index = _document.indexOf(current), last = int(tracks.size()) - 1;
    if (index < 0 || last < 1)
        return {};
    const auto fits = [&](int neighbour) {
        return channelsOf(*tracks[size_t(neighbour)]) == channelsOf(*current);
    };
    const bool above = index == last || (index > 0 && !fits(index + 1) && fits(index - 1));
    const auto first = tracks.begin() + index - int(above);
    return {first, first + 2};
}

void QMMixdownCommands::mergeTrack() {
    const auto merge = [=, this, tracks = tracksToMerge()](const auto &master, const auto &,
                                                           QMProcessing &task) {
        // An edit that ran before this one may have replaced the neighbour.
        if (platform::inMain([&] {
                return std::ranges::any_of(tracks,
                                           [&](const auto &track) { return _document.indexOf(track) < 0; });
            }))
            return platform::Result<>();
        float peak = 0;
        return useInMain(merged(tracks, master, task, &peak), [&](const Track &merged) {
            _document.replaceTracks(tracks, {merged});
            _document.tellIfTooLoud(peak);
        });
    };
    _document.editInBackground(_document.currentTrack(), tr("Merge tracks"), merge);
}

void QMMixdownCommands::bounceDocument(const Use &use) {
    const auto bounce = [=, this](const auto &, const auto &, QMProcessing &task) {
        const Tracks tracks = platform::inMain([&] { return _document.tracks(); });
        float peak = 0;
        return useInMain(mixOfAll(tracks, task, &peak),
                         [&](const Track &mix) { use(mix)->tellIfTooLoud(peak); });
    };
    _document.editInBackground(_document.currentTrack(), tr("Bounce Document"), bounce);
}

void QMMixdownCommands::flatten() {
    bounceDocument([this](const auto &track) {
        _document.setTracks({track}, _document.markers()->markers(), _document.bits());
        _document.undoManager()->setName(tr("Flatten Document"));
        return &_document;
    });
}

void QMMixdownCommands::flattenToNew() {
    bounceDocument([this](const auto &track) {
        return QMSoundDocument::documentFromTracks({track}, {}, _document.metadata(),
                                                   _document.markers()->markers())
            .get();
    });
}

// --- One track

void QMMixdownCommands::flattenTrack() {
    const auto bounce = [this](const auto &track, const auto &, QMProcessing &task) {
        return useInMain(bounced(track, task), [&](const Track &bounced) {
            _document.replaceTracks({track}, {bounced}, tr("Bounce Track"));
        });
    };
    _document.editInBackground(_document.currentTrack(), tr("Bounce Track"), bounce);
}

void QMMixdownCommands::applyEnvelope() {
    const auto apply = [](const auto &track, const auto &, QMProcessing &task) {
        return useInMain(playedBy(track, false, task), [&](const auto &rendered) {
            editAsOneStep(*track, tr("Apply Envelopes"), [&] {
                const auto sound = track->sound();
                sound->exchange(rendered->data(), sound->selection(), {0, sound->length()});
                clearEnvelopes(canApplyPanning(*track) ? std::vector{track->volumes(), track->pannings()}
                                                       : std::vector{track->volumes()},
                               *track);
            });
        });
    };
    _document.editInBackground(_document.currentTrack(), tr("Apply envelope"), apply);
}

void QMMixdownCommands::clearEnvelope() {
    const auto edit = [](const auto &track, const QMSoundSelection &, QMProcessing &) {
        editAsOneStep(*track, tr("Clear Envelopes"), [&] { clearEnvelopes(track->envelopes(), *track); });
    };
    _document.editAtOnce(_document.currentTrack(), tr("Clear Envelopes"), edit);
}
