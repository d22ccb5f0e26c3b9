#include "platform/audio/FrameRing.h"

namespace platform {

FrameRing::FrameRing(int channels, int64_t capacity) :
    Ring(capacity), _samples(size_t(channels), std::vector<float>(size_t(capacity))) {}

int64_t FrameRing::write(const AudioBuffers &from, int64_t frames) {
    assert(from.count() == channels());
    const Stretch stretch = writable(frames);
    for (int i = 0; i < channels(); i++)
        copyIn(_samples[size_t(i)], stretch, from.samples<const float>(i));
    finishWriting(stretch.length);
    return stretch.length;
}

int64_t FrameRing::read(const AudioBuffers &to, int64_t frames) {
    assert(to.count() == channels());
    const Stretch stretch = readable(frames);
    for (int i = 0; i < channels(); i++)
        copyOut(_samples[size_t(i)], stretch, to.samples<float>(i));
    finishReading(stretch.length);
    return stretch.length;
}

int64_t FrameRing::writeWaiting(const AudioBuffers &from, int64_t frames) {
    return moveAll(frames, [&](int64_t done) {
        return write(from.after(done * int64_t(sizeof(float))), frames - done);
    });
}

int64_t FrameRing::readWaiting(const AudioBuffers &to, int64_t frames) {
    return moveAll(
        frames, [&](int64_t done) { return read(to.after(done * int64_t(sizeof(float))), frames - done); });
}

} // namespace platform
