#include "app/burning/DiscSource.h"

#include <algorithm>

using platform::AudioBuffers;

DiscSource::DiscSource(const std::vector<DiscTrack> &tracks, const std::shared_ptr<QMAudioSource> &input) :
    _tracks(tracks), _input(input) {}

void DiscSource::start() {
    _track = 0;
    _done = _position = 0;
    _input->start();
}

int64_t DiscSource::approximateFrames() const {
    int64_t frames = 0;
    for (const DiscTrack &track : _tracks)
        frames += track.sectors() * DiscLayout::SectorFrames;
    return frames;
}

void DiscSource::skipTo(int64_t position) {
    const platform::AudioBlock block(format(), 1 << 14);
    while (_position < position) {
        const int64_t frames = std::min(position - _position, block.frames());
        if (_input->retrieveAll(block.buffers(), frames) < frames)
            return;
        _position += frames;
    }
}

bool DiscSource::retrieveData(const AudioBuffers &buffers, int64_t &frames) {
    if (_track == _tracks.size()) {
        frames = 0;
        return false;
    }
    const DiscTrack &track = _tracks[_track];
    const int64_t length = track.end - track.start, whole = track.sectors() * DiscLayout::SectorFrames;
    skipTo(track.start);
    frames = std::min(frames, whole - _done);
    const int64_t wanted = std::clamp<int64_t>(length - _done, 0, frames);
    const int64_t came = _input->retrieveAll(buffers, wanted);
    if (came < wanted && error())
        return false;
    const int64_t frameBytes = format().bytesPerFrame;
    buffers.silence(came * frameBytes, (frames - came) * frameBytes);
    _position += came;
    _done += frames;
    if (_done == whole) {
        _track++;
        _done = 0;
    }
    return true;
}
