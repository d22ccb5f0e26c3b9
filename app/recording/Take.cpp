#include "app/recording/Take.h"

#include "framework/formats/Speakers.h"
#include "framework/model/QMTrack.h"
#include "platform/audio/SampleConversion.h"

#include <algorithm>

using platform::AudioBuffers;
using platform::Result;

Take::Take(const QMSoundQuality &quality, int configuration) : _configuration(configuration) {
    for (const QMRecorderSource::Track &track : QMRecorderSource::tracksOf(configuration))
        _sounds.emplace_back(QMSoundQuality(quality.rate(), quality.bytes(), track.channels));
}

Result<> Take::append(const AudioBuffers &channels, int64_t frames) {
    int first = 0;
    for (QMRecordedData &sound : _sounds) {
        const QMSoundQuality &quality = sound.quality();
        _samples.resize(size_t(frames * quality.sample()));
        platform::convertSamples(quality.nativeFormat(), channels.part(first, quality.channels()),
                                 quality.format(),
                                 {_samples.data(), int64_t(_samples.size()), quality.channels()}, frames);
        if (Result<> stored = sound.append(_samples.data(), frames); !stored)
            return stored;
        first += quality.channels();
    }
    _length += frames;
    return {};
}

void Take::noteJoint() {
    const std::lock_guard lock(_mutex);
    _joints.push_back(_length);
}

std::vector<int64_t> Take::joints() const {
    const std::lock_guard lock(_mutex);
    return _joints;
}

/// When the disk was full, there may be more of the first tracks than of the others.
QMSoundData Take::data(size_t track) const {
    const int64_t length = _length;
    QMSoundData data = _sounds[track].data();
    if (data.length() > length)
        data = data.part(0, length);
    return _silence > 0 ? QMSoundData::silence(data.quality(), _silence).joined(data) : data;
}

void Take::beginWithSilence(int64_t frames) {
    _silence = frames;
    for (QMMarker &marker : markers)
        marker.position += frames;
}

/// So that files with a place for each speaker keep the tracks apart.
static TrackChannels channelsOf(int configuration, const QMRecorderSource::Track &track) {
    const int channels = QMRecorderSource::channelsOf(configuration);
    if (channels > track.channels)
        for (const TrackChannels &places : tracksForSpeakers(usualSpeakers(channels), channels))
            if (places.type == track.type)
                return places;
    return {.type = track.type};
}

std::vector<std::shared_ptr<QMTrack>> Take::tracks() const {
    std::vector<std::shared_ptr<QMTrack>> tracks;
    for (const QMRecorderSource::Track &track : QMRecorderSource::tracksOf(_configuration))
        tracks.push_back(trackForChannels(data(tracks.size()), channelsOf(_configuration, track)));
    return tracks;
}
