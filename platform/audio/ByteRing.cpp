#include "platform/audio/ByteRing.h"

namespace platform {

ByteRing::ByteRing(int64_t capacity) : Ring(capacity), _bytes(size_t(capacity)) {}

int64_t ByteRing::write(const void *from, int64_t bytes) {
    const Stretch stretch = writable(bytes);
    copyIn(_bytes, stretch, static_cast<const std::byte *>(from));
    finishWriting(stretch.length);
    return stretch.length;
}

int64_t ByteRing::read(void *to, int64_t bytes) {
    const Stretch stretch = readable(bytes);
    copyOut(_bytes, stretch, static_cast<std::byte *>(to));
    finishReading(stretch.length);
    return stretch.length;
}

int64_t ByteRing::writeWaiting(const void *from, int64_t bytes) {
    return moveAll(bytes, [&](int64_t done) {
        return write(static_cast<const std::byte *>(from) + done, bytes - done);
    });
}

int64_t ByteRing::readWaiting(void *to, int64_t bytes) {
    return moveAll(bytes,
                   [&](int64_t done) { return read(static_cast<std::byte *>(to) + done, bytes - done); });
}

} // namespace platform
