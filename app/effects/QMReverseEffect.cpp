#include "app/effects/QMReverseEffect.h"

#include <algorithm>

void QMReverseEffect::start() {
    QMBasicAudioTransformer::start();
    _position = _range.end();
}

static void reverse(std::byte *first, int64_t frames, int64_t frameBytes) {
    std::byte *last = first + frames * frameBytes;
    while (first < (last -= frameBytes)) {
        std::swap_ranges(first, first + frameBytes, last);
        first += frameBytes;
    }
}

bool QMReverseEffect::retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) {
    frames = std::min(frames, _position - _range.start());
    source()->jumpTo(_position - frames);
    if (frames == 0 || source()->retrieveAll(buffers, frames) < frames) {
        frames = 0;
        return false;
    }
    reverse(buffers[0].data, frames, format().bytesPerFrame);
    _position -= frames;
    return true;
}

double QMReverseEffect::approximatePos() const {
    return _range.isEmpty() ? 1 : double(_range.end() - _position) / double(_range.length());
}
