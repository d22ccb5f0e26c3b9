#include "app/document/TrackEdits.h"

#include "app/document/QMTrackProxy.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMSoundReader.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMTrackVolumeReader.h"
#include "framework/playback/QMMixerSource.h"
#include "framework/services/QMTaskSplitter.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "framework/sources/PeakMeter.h"
#include "framework/sources/QMAudioConverter.h"
#include "framework/sources/QMEffectUnit.h"
#include "framework/sources/QMQuantiser.h"

#include <algorithm>
#include <cmath>

using platform::Result;
using Track = std::shared_ptr<QMTrack>;

/// Calls a function that makes something of a track, while no edit can change that.
template <class F> static auto madeOf(const QMTrack &track, F make) {
    std::invoke_result_t<F> made;
    track.sound()->change([&] { made = make(); });
    return made;
}

static Track withSound(const QMTrack &track, const std::shared_ptr<QMSound> &sound) {
    return madeOf(track, [&] { return track.duplicateWithSound(sound); });
}

void clearEnvelopes(const std::vector<std::shared_ptr<QMVolumeList>> &envelopes, const QMTrack &track) {
    for (const auto &envelope : envelopes) {
        QMTrackContent content{track.sound()->data(), track.gaps(), {{envelope->kind(), {}}}};
        content.settleEnvelopes();
        envelope->replaceVolumesWith(content.envelopes.front().points);
    }
}

// --- Quality

QualityChange::QualityChange(const QVariantMap &settings) :
    rate(settings["rate"].toDouble()),
    depth(settings["depth"].toInt()),
    keepsSamples(settings["resample"].toBool()),
    quantizes(settings["quantize"].toBool()),
    dithers(settings["dither"].toBool()) {}

double QualityChange::growth(double before) const {
    // A difference of a tenth of a hertz is inaudible, and not worth new samples.
    return keepsSamples || std::abs(before - rate) <= 0.1 ? 1 : rate / before;
}

static Result<Track> quantized(const Track &track, const QualityChange &change, QMProcessing &task) {
    const QMSoundQuality quality = track->sound()->quality();
    const int precision = quality.bytes() == 4 ? 25 : quality.bytes() * 8;
    if (change.depth >= precision)
        return track;
    const auto steps =
        QMQuantiser::quantised(QMSoundReader::readSound(track->sound()), change.depth, change.dithers);
    const auto samples = std::make_shared<QMAudioConverter>(steps, quality.format());
    const auto sound = QMSound::soundFromSource(samples, quality, &task);
    if (!sound)
        return sound.error();
    return withSound(*track, *sound);
}

void selectAsIn(const QMSound &other, QMSound &sound, double growth) {
    const QMSoundSelection selection = other.selection();
    sound.setSelection({scaledPosition(selection.start(), growth), scaledPosition(selection.end(), growth),
                        selection.mask()});
}

/// Returns the track itself if nothing changes. Takes two steps of the task.
static Result<Track> withQuality(const Track &track, const QualityChange &change, QMProcessing &task) {
    QMSoundQuality quality = track->sound()->quality();
    const double growth = change.growth(quality.rate());
    Track same = track;
    if (float(quality.rate()) != float(change.rate)) { // settings store rates as floats
        quality.setRate(change.rate);
        if (growth == 1)
            same = withSound(*track, QMSound::soundWithData(track->sound()->data().withRate(change.rate)));
    }
    quality.setBytes(std::max(quality.bytes(), change.depth >= 24 ? 4 : change.depth / 8));
    const Result<Track> converted = same->convertToQuality(quality, &task);
    task.startNextTask();
    if (!converted)
        return converted;
    const Result<Track> result = change.quantizes ? quantized(*converted, change, task) : converted;
    task.startNextTask();
    if (result && *result != track)
        selectAsIn(*track->sound(), *(*result)->sound(), growth);
    return result;
}

Result<QMTracks> withQuality(const QMTracks &tracks, const QualityChange &change, QMProcessing &task) {
    QMTaskSplitter steps(task, int(tracks.size()) * 2);
    QMTracks all;
    for (const Track &track : tracks) {
        const Result<Track> one = withQuality(track, change, steps);
        if (!one)
            return one.error();
        all.push_back(*one);
    }
    return all;
}

// --- Channels

static int channelsOf(const QMTrack &track) { return track.sound()->quality().channels(); }

Result<Track> withChannels(const Track &track, int channels, QMProcessing &task) {
    QMSoundQuality quality = track->sound()->quality();
    quality.setChannels(channels);
    const auto sound = track->sound()->convertToQuality(quality, &task);
    if (!sound)
        return sound.error();
    const Track converted = withSound(*track, *sound);
    converted->metadata()->setValue("type", QMTrack::locationFor(channels, track->type()));
    return converted;
}

/// Returns one side of a track, which is heard at the place where it was before. Effects and panning don't
/// fit a single side and are removed.
static Track sideOf(const QMTrack &track, int side, const std::shared_ptr<QMSound> &sound) {
    const Track mono = withSound(track, sound);
    const int left = track.type() == 0 ? 0 : 3; // 3 is the left side at the back
    mono->metadata()->setValue("type", left + side);
    mono->setEffects({});
    clearEnvelopes({mono->pannings()}, *mono);
    return mono;
}

Result<QMTracks> splitChannels(const Track &track, QMProcessing &task) {
    QMSoundQuality quality = track->sound()->quality();
    quality.setChannels(1);
    QMTaskSplitter steps(task, 2);
    QMTracks sides;
    for (int side = 0; side < 2; side++) {
        const QMSoundSelection channel(0, track->sound()->length(), uint16_t(1 << side));
        const auto sound =
            QMSound::soundFromSource(QMSoundReader::readSound(track->sound(), channel), quality, &steps);
        if (!sound)
            return sound.error();
        sides.push_back(sideOf(*track, side, *sound));
        steps.startNextTask();
    }
    return sides;
}

// --- Mixing

/// Mixes tracks in their current state, from a position of the timeline on.
static Result<std::shared_ptr<QMSound>> mixFrom(int64_t start, const QMTracks &tracks,
                                                const QMSoundQuality &quality, QMProcessing &task,
                                                float *peak) {
    const auto mix = madeOf(*tracks.front(), [&] {
        QMTracks proxies;
        for (const Track &track : tracks)
            proxies.push_back(
                QMTrackProxy::proxyForTrack(*track, start, track->offset() + track->sound()->length()));
        return std::make_shared<PeakMeter>(QMMixerSource::mixTracks(proxies, quality.channels()));
    });
    const auto sound = QMSound::soundFromSource(mix, quality, &task);
    if (peak)
        *peak = quality.bytes() == 4 ? 0 : mix->peak();
    return sound;
}

/// Returns whether all tracks are heard from the same single place.
static bool areInOnePlace(const QMTracks &tracks) {
    return std::ranges::all_of(tracks, [&](const Track &track) {
        return channelsOf(*track) == 1 && track->type() == tracks.back()->type();
    });
}

Result<Track> mixOfAll(const QMTracks &tracks, QMProcessing &task, float *peak) {
    QMSoundQuality quality = tracks.back()->sound()->quality();
    quality.setChannels(areInOnePlace(tracks) ? 1 : 2);
    const auto sound = mixFrom(0, tracks, quality, task, peak);
    if (!sound)
        return sound.error();
    const Track mix = QMTrack::trackForSound(*sound);
    if (quality.channels() == 1)
        mix->metadata()->setValue("type", tracks.back()->type());
    return mix;
}

Result<Track> merged(const QMTracks &tracks, const Track &master, QMProcessing &task, float *peak) {
    int64_t start = master->offset();
    for (const Track &track : tracks)
        start = std::min(start, track->offset());
    QMSoundQuality quality = master->sound()->quality();
    const int type = master->type();
    // A mix of tracks at the front left gets two channels: the right one has room beside it.
    const int channels = areInOnePlace(tracks) && type > 0 ? 1 : 2;
    quality.setChannels(channels);
    const auto sound = mixFrom(start, tracks, quality, task, peak);
    if (!sound)
        return sound.error();
    const Track merged = QMTrack::trackForSound(*sound);
    QVariantMap metadata = master->metadata()->objects();
    metadata.remove("QMGapsList");
    metadata.remove("mute");
    metadata["volume"] = 1.0; // the mix already includes the volume
    metadata["type"] = channels == channelsOf(*master) ? type : QMTrack::locationFor(channels, type);
    merged->metadata()->replaceEntriesFromDictionary(metadata);
    merged->setOffset(start);
    return merged;
}

Result<std::shared_ptr<QMSound>> playedBy(const Track &track, bool withEffects, QMProcessing &task) {
    const auto reader = madeOf(*track, [&] {
        const Track copy = track->duplicateTrack();
        if (!withEffects)
            copy->setEffects({});
        return std::make_shared<QMTrackVolumeReader>(copy);
    });
    return QMSound::soundFromSource(reader, track->sound()->quality(), &task);
}

bool canApplyPanning(const QMTrack &track) { return channelsOf(track) > 1; }

Result<Track> bounced(const Track &track, QMProcessing &task) {
    const auto sound = playedBy(track, true, task);
    if (!sound)
        return sound.error();
    const Track bounced = QMTrack::trackForSound(*sound);
    bounced->setOffset(track->offset());
    QVariantMap metadata = track->metadata()->objects();
    metadata.remove("QMGapsList");
    bounced->metadata()->replaceEntriesFromDictionary(metadata);
    if (!canApplyPanning(*track))
        bounced->pannings()->replaceVolumesWith(track->pannings()->volumes());
    return bounced;
}
