#include "platform/audio/AudioBuffers.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace platform {

AudioBuffers &AudioBuffers::operator=(const AudioBuffers &other) {
    _count = other._count;
    std::copy(other.begin(), other.end(), _buffers.begin());
    return *this;
}

int AudioBuffers::channels() const {
    int sum = 0;
    for (const AudioBuffer &buffer : *this)
        sum += buffer.channels;
    return sum;
}

AudioBuffers AudioBuffers::after(int64_t bytes) const {
    AudioBuffers rest;
    for (const AudioBuffer &buffer : *this) {
        assert(bytes <= buffer.bytes);
        rest.add({buffer.data + bytes, buffer.bytes - bytes, buffer.channels});
    }
    return rest;
}

AudioBuffers AudioBuffers::part(int first, int count) const {
    assert(first + count <= _count);
    AudioBuffers some;
    for (int i = first; i < first + count; i++)
        some.add(_buffers[size_t(i)]);
    return some;
}

void AudioBuffers::copyFrom(const AudioBuffers &others, int64_t bytes) const {
    for (int i = 0; i < _count; i++) {
        assert(bytes <= (*this)[i].bytes && bytes <= others[i].bytes);
        std::memcpy((*this)[i].data, others[i].data, size_t(bytes));
    }
}

void AudioBuffers::silence(int64_t offset, int64_t bytes) const {
    for (const AudioBuffer &buffer : *this) {
        assert(offset + bytes <= buffer.bytes);
        std::memset(buffer.data + offset, 0, size_t(bytes));
    }
}

AudioBlock::AudioBlock(const StreamDescription &format, int64_t frames) : _frames(frames) {
    const int64_t bytes = frames * format.bytesPerFrame;
    const int count = format.bufferCount();
    // calloc gets zeroed pages from the system only when they are used, so a large block for a short sound
    // costs nothing.
    _memory.reset(static_cast<std::byte *>(std::calloc(size_t(std::max<int64_t>(bytes * count, 1)), 1)));
    if (!_memory)
        throw std::bad_alloc();
    for (int i = 0; i < count; i++)
        _buffers.add({_memory.get() + i * bytes, bytes, int(format.channels) / count});
}

} // namespace platform
