/*
 * Counts frames up to a length that may change between pulls, and has generate() fill each block.
 */
#include "framework/sources/QMSoundGenerator.h"

#include <algorithm>

platform::StreamDescription QMSoundGenerator::format() const {
    return platform::StreamDescription::interleaved(_rate, _channels, 32);
}

bool QMSoundGenerator::retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) {
    // The length may have dropped below the position: 100 at position 300 gives -200, which
    // becomes 0 and ends the sound.
    frames = std::clamp<int64_t>(_length - _pos, 0,
                                 std::min<int64_t>(frames, buffers[0].bytes / format().bytesPerFrame));
    generate(buffers.samples<float>(0), _channels, frames);
    _pos += frames;
    return frames > 0;
}

double QMSoundGenerator::approximatePos() const { return _length > 0 ? double(_pos) / double(_length) : 0; }

void QMSoundGenerator::generate(float *samples, int channels, int64_t frames) {
    std::fill_n(samples, frames * channels, 0.0F);
}
