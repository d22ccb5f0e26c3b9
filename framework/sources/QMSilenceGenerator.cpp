/*
 * Delivers zeroed frames until the fixed count is used up; after that, a pull gives zero frames
 * and returns false.
 */
#include "framework/sources/QMSilenceGenerator.h"

#include <algorithm>

bool QMSilenceGenerator::setFormat(const platform::StreamDescription &format) {
    _format = format;
    return true;
}

bool QMSilenceGenerator::retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) {
    frames = std::min(frames, _frames - _pos);
    buffers.silence(0, frames * _format.bytesPerFrame);
    _pos += frames;
    return frames > 0;
}
