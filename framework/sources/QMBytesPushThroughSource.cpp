/*
 * Carries bytes through a ring in whole frames, both when pushing and when pulling, so that no
 * frame is split.
 */
#include "framework/sources/QMBytesPushThroughSource.h"

#include <algorithm>

bool QMBytesPushThroughSource::handlesFormat(const platform::StreamDescription &format) const {
    // retrieveData() divides by the frame size and fills only the first buffer.
    return format.bytesPerFrame > 0 && format.bufferCount() == 1;
}

bool QMBytesPushThroughSource::setFormat(const platform::StreamDescription &format) {
    if (!handlesFormat(format))
        return false;
    _format = format;
    return true;
}

int64_t QMBytesPushThroughSource::pushBytes(const void *bytes, int64_t count) {
    const int64_t room = std::min(count, _ring.room());
    // With frames of 4 bytes and room for 10, this writes 8.
    return _ring.write(bytes, room - room % _format.bytesPerFrame);
}

bool QMBytesPushThroughSource::retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) {
    const int64_t ready = std::min(_ring.count() / _format.bytesPerFrame, frames);
    frames = _ring.read(buffers[0].data, ready * _format.bytesPerFrame) / _format.bytesPerFrame;
    return frames > 0;
}
