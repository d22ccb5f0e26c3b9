/*
 * Distributes interleaved frames to one buffered store for each track. Each block is split by the
 * channels of the layout, and the parts are collected until a store's buffer is full. Silence for
 * lost frames takes the same path, but isn't counted as received sound. At the end, the remainders
 * are stored and each sound becomes a track with its places.
 */
#include "framework/formats/TrackFiller.h"

#include "framework/model/QMSoundStorer.h"

#include <algorithm>
#include <cstring>

/// Collects the sound of one track.
class TrackFiller::Sound {
public:
    explicit Sound(const QMSoundQuality &quality) : _storer(quality), _frameBytes(size_t(quality.sample())) {}

    void add(std::span<const std::byte> block) {
        const size_t room = size_t(_storer.capacity()) * _frameBytes;
        while (!block.empty()) {
            // A block may be longer than the free part of the buffer, or end within a frame; the
            // rest of that frame then follows with the next block.
            const auto part = block.first(std::min(block.size(), room - _filled));
            std::memcpy(_storer.buffers().samples<std::byte>(0) + _filled, part.data(), part.size());
            _filled += part.size();
            block = block.subspan(part.size());
            if (_filled == room)
                store();
        }
    }
    QMSoundData finish() {
        store();
        return _storer.finish();
    }

private:
    void store() {
        _storer.add(int64_t(_filled / _frameBytes));
        _filled = 0;
    }

    QMSoundStorer _storer;
    const size_t _frameBytes;
    size_t _filled = 0; ///< number of bytes in the storer's buffer
};

TrackFiller::TrackFiller(const QMSoundQuality &quality, uint32_t speakers) :
    _quality(quality), _layout(tracksInFile(speakers, quality.channels())) {
    for (const TrackChannels &track : _layout)
        _sounds.emplace_back(QMSoundQuality(quality.rate(), quality.bytes(), int(track.channels.size())));
}

// It is defined here because destroying the deque needs the complete type Sound.
TrackFiller::~TrackFiller() = default;

void TrackFiller::add(std::span<const std::byte> frames) {
    _bytes += int64_t(frames.size());
    store(frames);
}

void TrackFiller::store(std::span<const std::byte> frames) {
    // A single track takes all channels, so the block needs no picking.
    if (_layout.size() == 1)
        return _sounds.front().add(frames);
    for (size_t i = 0; i < _layout.size(); i++) {
        pickChannels(frames, _quality, _layout[i].channels, _picked);
        _sounds[i].add(_picked);
    }
}

void TrackFiller::addMissing(int64_t frames) {
    constexpr double MostSeconds = 600;
    const double most = MostSeconds * _quality.rate() + double(_bytes / _quality.sample());
    // The sum is formed in floating point, so that an absurd number of frames from a damaged file
    // can't overflow it. At 48000 Hz, the limit is 28,800,000 frames more than have arrived.
    if (double(_missing) + double(frames) > most)
        return;
    _missing += frames;
    constexpr int64_t AtOnce = 1 << 14;
    const std::vector<std::byte> silence(size_t(std::min(frames, AtOnce) * _quality.sample()));
    // Silence is added in portions to keep the block small: 40000 frames become 16384, 16384 and
    // 7232.
    for (; frames > 0; frames -= AtOnce)
        store(std::span(silence).first(size_t(std::min(frames, AtOnce) * _quality.sample())));
}

std::vector<std::shared_ptr<QMTrack>> TrackFiller::finish() {
    std::vector<std::shared_ptr<QMTrack>> tracks;
    for (size_t i = 0; i < _layout.size(); i++)
        tracks.push_back(trackForChannels(_sounds[i].finish(), _layout[i]));
    return tracks;
}
