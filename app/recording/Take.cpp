#include "app/recording/Take.h"

#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/QMid3Converter.h"
#include "framework/model/QMTrack.h"
#include "platform/audio/SampleConversion.h"

#include <algorithm>

using platform::AudioBuffers;
using platform::Result;

/// Returns the usual speakers for a configuration. Their channels are in the same order as its tracks.
static uint32_t speakersOf(int configuration) {
    const bool hasTracks = QMRecorderSource::tracksOf(configuration).size() > 1;
    return hasTracks ? usualSpeakers(QMRecorderSource::channelsOf(configuration)) : 0;
}

static std::vector<TrackChannels> layoutOf(int configuration) {
    std::vector<TrackChannels> layout =
        tracksForSpeakers(speakersOf(configuration), QMRecorderSource::channelsOf(configuration));
    for (size_t i = 0; i < layout.size(); i++)
        layout[i].type = QMRecorderSource::tracksOf(configuration)[i].type;
    return layout;
}

static QMRecordedData::Tracks tracksIn(const std::vector<TrackChannels> &layout, uint32_t speakers) {
    QMRecordedData::Tracks tracks = {speakers, {}};
    for (const TrackChannels &track : layout)
        tracks.channels.push_back(track.channels);
    return tracks;
}

Take::Take(const QMSoundQuality &quality, int configuration) :
    _speakers(speakersOf(configuration)),
    _layout(layoutOf(configuration)),
    _sound({quality.rate(), quality.bytes(), QMRecorderSource::channelsOf(configuration)},
           QMRecordedData::LargestFile, tracksIn(_layout, _speakers)) {}

/// Sorts the channels by tracks, and stores them.
Result<> Take::append(const AudioBuffers &channels, int64_t frames) {
    const QMSoundQuality &quality = _sound.quality();
    std::array<int, AudioBuffers::Most> order = {};
    int next = 0;
    for (const TrackChannels &track : _layout)
        for (const int place : track.channels)
            order[size_t(place)] = next++;
    AudioBuffers inFrame;
    for (int place = 0; place < quality.channels(); place++)
        inFrame.add(channels[order[size_t(place)]]);

    _samples.resize(size_t(frames * quality.sample()));
    platform::convertSamples(quality.nativeFormat(), inFrame, quality.format(),
                             {_samples.data(), int64_t(_samples.size()), quality.channels()}, frames);
    return _sound.append(_samples.data(), frames);
}

void Take::noteJoint() {
    const std::lock_guard lock(_mutex);
    _joints.push_back(_sound.length());
}

std::vector<int64_t> Take::joints() const {
    const std::lock_guard lock(_mutex);
    return _joints;
}

QMSoundQuality Take::quality() const {
    return {_sound.quality().rate(), _sound.quality().bytes(), int(_layout.front().channels.size())};
}

QMSoundData Take::withSilence(const QMSoundData &data) const {
    return _silence > 0 ? QMSoundData::silence(data.quality(), _silence).joined(data) : data;
}

std::vector<std::shared_ptr<QMTrack>> Take::tracks() const {
    std::vector<std::shared_ptr<QMTrack>> tracks;
    for (const TrackChannels &track : _layout)
        tracks.push_back(trackForChannels(data(tracks.size()), track));
    return tracks;
}

void Take::beginWithSilence(int64_t frames) {
    _silence = frames;
    for (QMMarker &marker : _markers)
        marker.position += frames;
}

void Take::setTitle(const QString &title) {
    _title = title;
    storeTag();
}

QString Take::titleOfTag(const QByteArray &tag) {
    return QMid3Converter().tagsFromData(tag)[key::Title].toString();
}

void Take::replaceMarker(const std::optional<QMMarker> &old, const std::optional<QMMarker> &by) {
    if (old)
        std::erase(_markers, *old);
    if (by)
        _markers.push_back(*by);
    storeTag();
}

/// Stores the title and the markers with the sound, for recovery after a crash.
void Take::storeTag() {
    QVariantMap tags = {{key::Title, _title}, {key::MarkerRate, quality().rate()}};
    setMarkers(tags, _markers);
    _sound.setTag(QMid3Converter().dataFromTags(tags));
}
