/*
 * Sound is pulled from a source on demand and kept in one vector for each channel, so that others
 * can read around a place. Index 0 is frame _first, which starts at -_kept with silence, so frames
 * before the beginning can be read too.
 */
#include "framework/dsp/PulledSound.h"

#include <algorithm>
#include <cmath>

static constexpr int64_t AtOnce = 16384; // frames

PulledSound::PulledSound(int channels, int64_t kept, Source source) :
    _kept(kept),
    _source(std::move(source)),
    _samples(size_t(channels), std::vector<float>(size_t(kept))),
    _first(-kept) {}

void PulledSound::pullTo(int64_t end) {
    while (!_ended && _length < end) {
        const int64_t came = pullSome(end);
        _length += came;
        _ended = came == 0;
    }
    // After the end of the source, zeros fill up the rest to the requested place.
    const size_t known = size_t(std::max(end, _length) - _first);
    for (auto &samples : _samples)
        if (samples.size() < known)
            samples.resize(known);
}

/// Removes samples only now and then, because the others have to be moved.
void PulledSound::forgetBefore(int64_t place) {
    const int64_t known = int64_t(_samples.front().size()), count = std::min(place - _kept - _first, known);
    // At least half of the samples must go, so no more are moved than removed, apart from
    // rounding.
    if (count < std::max(AtOnce, known / 2))
        return;
    for (auto &samples : _samples)
        samples.erase(samples.begin(), samples.begin() + count);
    _first += count;
}

/// Samples that aren't a number are replaced by 0, because they would spread.
int64_t PulledSound::pullSome(int64_t end) {
    const int64_t frames = std::min(end - _length, AtOnce);
    platform::AudioBuffers buffers;
    for (auto &samples : _samples) {
        samples.resize(size_t(_length + frames - _first));
        float *next = samples.data() + (_length - _first);
        buffers.add({reinterpret_cast<std::byte *>(next), frames * int64_t(sizeof(float)), 1});
    }
    // The source may deliver fewer frames than requested, and the surplus is cut off below. Only 0
    // means the end, after which pullTo doesn't ask again.
    const int64_t came = _source(buffers, frames);
    for (auto &samples : _samples) {
        samples.resize(size_t(_length + came - _first));
        std::replace_if(
            samples.end() - came, samples.end(), [](float sample) { return !std::isfinite(sample); }, 0.0F);
    }
    return came;
}
