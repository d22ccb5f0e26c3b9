#include "framework/playback/QMTracksSource.h"

#include "framework/model/QMSound.h"
#include "framework/model/QMSoundReader.h"
#include "framework/model/QMTrack.h"
#include "framework/sources/QMAudioConverter.h"

using platform::StreamDescription;

QMTracksSource::QMTracksSource(const std::vector<std::shared_ptr<QMTrack>> &tracks, double rate,
                               const QMPlayRange &range) :
    _format(StreamDescription::interleaved(rate, 2 * int(tracks.size()), 32)),
    _range(range),
    _block(StreamDescription::native(rate, 2), 2048) {
    for (const auto &track : tracks) {
        Part part = {nullptr, track->offset(), track->sound()->quality().rate() / rate};
        const auto reader = QMSoundReader::readSound(
            track->sound(), {part.frameAt(std::min(range.start, range.from)), part.frameAt(range.end)});
        part.source = std::make_shared<QMAudioConverter>(reader, StreamDescription::native(rate, 2));
        _parts.push_back(part);
    }
}

int64_t QMTracksSource::Part::frameAt(int64_t position) const {
    return scaledPosition(position, scale) - offset;
}

void QMTracksSource::start() {
    for (const Part &part : _parts)
        part.source->start();
    jumpTo(_range.from);
}

void QMTracksSource::stop() {
    for (const Part &part : _parts)
        part.source->stop();
}

void QMTracksSource::jumpTo(int64_t position) {
    _position = position;
    for (const Part &part : _parts)
        part.source->jumpTo(part.frameAt(position));
}

bool QMTracksSource::retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) {
    if (_range.loops && _position >= _range.end && _range.start < _range.end)
        jumpTo(_range.start);
    frames = std::clamp<int64_t>(_range.end - _position, 0, std::min(frames, _block.frames()));
    const size_t channels = 2 * _parts.size();
    for (size_t i = 0; i < _parts.size(); i++) {
        const int64_t read = _parts[i].source->retrieveAll(_block.buffers(), frames);
        _block.buffers().silence(read * int64_t(sizeof(float)), (frames - read) * int64_t(sizeof(float)));
        for (size_t side = 0; side < 2; side++) {
            const float *from = _block.buffers().samples<float>(int(side));
            float *to = buffers.samples<float>(0) + 2 * i + side;
            for (int64_t frame = 0; frame < frames; frame++)
                to[size_t(frame) * channels] = from[frame];
        }
    }
    _position += frames;
    return frames > 0 && !error();
}

std::optional<platform::Error> QMTracksSource::error() const {
    for (const Part &part : _parts)
        if (const auto error = part.source->error())
            return error;
    return {};
}
