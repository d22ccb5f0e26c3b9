#include "app/document/QMMixdownCommands.h"

#include "app/document/QMTrackProxy.h"
#include "app/document/UndoStep.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackVolumeReader.h"
#include "framework/playback/QMMixerSource.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMUndoManager.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "framework/sources/QMEffectUnit.h"

#include <algorithm>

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

/// Whether its envelope makes a track quieter, or may.
static bool isShaped(const QMTrack &track) {
    const QMVolumeList::Points points = track.volumes()->volumes();
    return points.size() > 2 ||
           (points.size() == 2 && (points[0].volume < 0.999F || points[1].volume < 0.999F));
}

bool QMMixdownCommands::validate(platform::CommandItem &item) {
    const auto track = _document.currentTrack();
    if (item.command == "mergeTrack:") {
        const Tracks tracks = tracksToMerge();
        item.title = tracks.empty()           ? tr("MergeTrack")
                     : tracks.back() == track ? tr("MergePrevious")
                                              : tr("MergeNext");
        return !tracks.empty();
    }
    if (item.command == "flatten:" || item.command == "flattenToNew:")
        return _document.length() > 0;
    if (!track || track->sound()->length() == 0)
        return false;
    return isShaped(*track) || (item.command == "flattenTrack:" && !track->effects().empty());
}

// --- Several tracks

/// What is heard of tracks from a place of the timeline on, as it is now.
static Tracks proxiesFrom(int64_t start, const Tracks &tracks) {
    Tracks proxies;
    for (const auto &track : tracks)
        proxies.push_back(
            QMTrackProxy::proxyForTrack(*track, start, track->offset() + track->sound()->length()));
    return proxies;
}

/// Stores what a source delivers, and has it used on the main thread.
static void render(const std::shared_ptr<QMAudioSource> &source, const QMSoundQuality &quality,
                   QMProcessing &task, const std::function<void(const std::shared_ptr<QMSound> &)> &use) {
    const auto sound = QMSound::soundFromSource(source, quality, &task);
    if (!sound)
        return QMErrorPresenter::presentError(sound.error());
    platform::inMain([&] { use(*sound); });
}

static int channelsOf(const QMTrack &track) { return track.sound()->quality().channels(); }

/// The current track and a neighbour, in their order: the one below, unless only the one above has as many
/// channels.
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

/// One, if the tracks are heard from the same single place.
static int channelsForMerging(const Tracks &tracks, const QMTrack &master) {
    const int type = master.type();
    const bool mono = std::ranges::all_of(
        tracks, [&](const auto &track) { return track->type() == type && channelsOf(*track) <= type; });
    return mono ? 1 : 2;
}

/// It is called as the master and heard where that was. Its level is that of the mix.
static std::shared_ptr<QMTrack> mergedTrack(const std::shared_ptr<QMSound> &sound, const QMTrack &master) {
    const auto merged = QMTrack::trackForSound(sound);
    const int channels = channelsOf(*merged), type = master.type();
    QVariantMap metadata = master.metadata()->objects();
    metadata.remove("QMGapsList");
    metadata.remove("mute");
    metadata["volume"] = 1.0;
    metadata["type"] = channels == channelsOf(master) ? type : QMTrack::locationFor(channels, type);
    merged->metadata()->replaceEntriesFromDictionary(metadata);
    return merged;
}

void QMMixdownCommands::mergeTrack() {
    const auto merge = [=, this, tracks = tracksToMerge()](const auto &master, const QMSoundSelection &,
                                                           QMProcessing &task) {
        int64_t start = master->offset();
        for (const auto &track : tracks)
            start = std::min(start, track->offset());
        QMSoundQuality quality = master->sound()->quality();
        quality.setChannels(channelsForMerging(tracks, *master));
        const auto mix = platform::inMain([&]() -> std::shared_ptr<QMAudioSource> {
            // An edit that this one waited for may have replaced the neighbour.
            if (std::ranges::any_of(tracks, [&](const auto &track) { return _document.indexOf(track) < 0; }))
                return nullptr;
            return QMMixerSource::mixTracks(proxiesFrom(start, tracks), quality.channels());
        });
        if (mix)
            render(mix, quality, task, [&](const auto &sound) {
                const auto merged = mergedTrack(sound, *master);
                merged->setOffset(start);
                _document.replaceTracks(tracks, {merged});
            });
    };
    _document.editInBackground(_document.currentTrack(), tr("Merge tracks"), merge);
}

/// One channel, if all tracks are heard from the same single place.
static QMSoundQuality qualityOfMix(const QMSoundDocument &document) {
    const Tracks &tracks = document.tracks();
    if (tracks.empty())
        return QMSoundQuality::defaultQuality();
    const auto current = document.currentTrack();
    const int type = (current ? current : tracks.back())->type();
    const bool mono = std::ranges::all_of(
        tracks, [&](const auto &track) { return channelsOf(*track) == 1 && track->type() == type; });
    return {document.rate(), document.bytes(), mono ? 1 : 2};
}

void QMMixdownCommands::bounceDocument(const Use &use) {
    const auto bounce = [=, this](const auto &current, const QMSoundSelection &, QMProcessing &task) {
        std::shared_ptr<QMAudioSource> mix;
        const QMSoundQuality quality = platform::inMain([&] {
            mix = QMMixerSource::mixTracks(proxiesFrom(0, _document.tracks()));
            return qualityOfMix(_document);
        });
        render(mix, quality, task, [&](const auto &sound) {
            const auto track = QMTrack::trackForSound(sound);
            if (quality.channels() == 1)
                track->metadata()->setValue("type", current->type());
            use(track);
        });
    };
    _document.editInBackground(_document.currentTrack(), tr("Bounce Document"), bounce);
}

void QMMixdownCommands::flatten() {
    bounceDocument([this](const auto &track) {
        _document.setTracks({track}, _document.markers()->markers(), _document.bits());
        _document.undoManager()->setName(tr("Flatten Document"));
    });
}

void QMMixdownCommands::flattenToNew() {
    bounceDocument([this](const auto &track) {
        QMSoundDocument::documentFromTracks({track}, {}, _document.metadata(),
                                            _document.markers()->markers());
    });
}

// --- One track

/// What a track plays by itself: its volume in the mix, and whether it is muted, stay its own.
static std::shared_ptr<QMAudioSource> readerFor(const QMTrack &track, bool withEffects) {
    return platform::inMain([&] {
        const auto copy = track.duplicateTrack();
        if (!withEffects)
            copy->setEffects({});
        return std::make_shared<QMTrackVolumeReader>(copy);
    });
}

/// Only two channels can take up what the panning does.
static bool takesPanning(const QMTrack &track) { return channelsOf(track) > 1; }

void QMMixdownCommands::flattenTrack() {
    const auto bounce = [this](const auto &track, const QMSoundSelection &, QMProcessing &task) {
        render(readerFor(*track, true), track->sound()->quality(), task, [&](const auto &sound) {
            const auto bounced = QMTrack::trackForSound(sound);
            bounced->setOffset(track->offset());
            for (const QString key : {"volume", "mute", "type", "QMBeats"})
                bounced->metadata()->setValue(key, track->metadata()->value(key));
            if (!takesPanning(*track))
                bounced->pannings()->replaceVolumesWith(track->pannings()->volumes());
            _document.replaceTracks({track}, {bounced}, tr("Bounce Track"));
        });
    };
    _document.editInBackground(_document.currentTrack(), tr("Bounce Track"), bounce);
}

/// Envelopes have points at the ends of clips, and no others.
static void clear(const std::vector<std::shared_ptr<QMVolumeList>> &envelopes, const QMTrack &track) {
    for (const auto &envelope : envelopes) {
        QMTrackContent content{track.sound()->data(), track.gaps(), {{envelope->kind(), {}}}};
        content.settleEnvelopes();
        envelope->replaceVolumesWith(content.envelopes.front().points);
    }
}

void QMMixdownCommands::applyEnvelope() {
    const auto apply = [](const auto &track, const QMSoundSelection &, QMProcessing &task) {
        const QMSoundQuality quality = track->sound()->quality();
        render(readerFor(*track, false), quality, task, [&](const auto &rendered) {
            editAsOneStep(*track, tr("Apply Envelopes"), [&] {
                const auto sound = track->sound();
                sound->exchange(rendered->data(), sound->selection(), {0, sound->length()});
                clear(takesPanning(*track) ? std::vector{track->volumes(), track->pannings()}
                                           : std::vector{track->volumes()},
                      *track);
            });
        });
    };
    _document.editInBackground(_document.currentTrack(), tr("Apply envelope"), apply);
}

void QMMixdownCommands::clearEnvelope() {
    const auto edit = [](const auto &track, const QMSoundSelection &, QMProcessing &) {
        editAsOneStep(*track, tr("Clear Envelopes"), [&] { clear(track->envelopes(), *track); });
    };
    _document.editAtOnce(_document.currentTrack(), tr("Clear Envelopes"), edit);
}
