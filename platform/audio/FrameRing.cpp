#include "platform/audio/FrameRing.h"

namespace platform {

FrameRing::FrameRing(const StreamDescription &format, int64_t capacity) :
    Ring(capacity),
    _channels(int(format.channels)),
    _frameBytes(format.bytesPerFrame),
    _buffers(size_t(format.bufferCount()), std::vector<std::byte>(size_t(capacity * _frameBytes))) {}

int64_t FrameRing::write(const AudioBuffers &from, int64_t frames) {
    assert(from.count() == int(_buffers.size()));
    const Stretch stretch = writable(frames);
    for (size_t i = 0; i < _buffers.size(); i++)
        copyIn(_buffers[i], inBytes(stretch), from[int(i)].data);
    finishWriting(stretch.length);
    return stretch.length;
}

int64_t FrameRing::read(const AudioBuffers &to, int64_t frames) {
    assert(to.count() == int(_buffers.size()));
    const Stretch stretch = readable(frames);
    for (size_t i = 0; i < _buffers.size(); i++)
        copyOut(_buffers[i], inBytes(stretch), to[int(i)].data);
    finishReading(stretch.length);
    return stretch.length;
}

int64_t FrameRing::writeWaiting(const AudioBuffers &from, int64_t frames) {
    return moveAll(frames,
                   [&](int64_t done) { return write(from.after(done * _frameBytes), frames - done); });
}

int64_t FrameRing::readWaiting(const AudioBuffers &to, int64_t frames) {
    return moveAll(frames, [&](int64_t done) { return read(to.after(done * _frameBytes), frames - done); });
}

} // namespace platform
