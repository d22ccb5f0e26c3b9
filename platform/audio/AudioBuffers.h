#pragma once

#include "platform/audio/StreamDescription.h"

#include <array>
#include <cassert>
#include <cstddef>
#include <cstdlib>
#include <memory>

namespace platform {

struct AudioBuffer {
    std::byte *data;
    int64_t bytes; ///< room at data
    int channels;  ///< that take turns in it
};

/// Where the samples of a stream lie: one buffer with all channels for an interleaved stream, one a channel
/// otherwise. It borrows the memory, and copying it allocates nothing, so a device's thread may.
class AudioBuffers {
public:
    static constexpr int Most = 64;

    AudioBuffers() = default;
    AudioBuffers(void *data, int64_t bytes, int channels) {
        add({static_cast<std::byte *>(data), bytes, channels});
    }
    AudioBuffers(const AudioBuffers &other) { *this = other; }
    AudioBuffers &operator=(const AudioBuffers &other);

    void add(const AudioBuffer &buffer) {
        assert(_count < Most);
        _buffers[size_t(_count++)] = buffer;
    }
    int count() const { return _count; }
    int channels() const;
    const AudioBuffer &operator[](int index) const { return _buffers[size_t(index)]; }
    const AudioBuffer *begin() const { return _buffers.data(); }
    const AudioBuffer *end() const { return _buffers.data() + _count; }
    template <class Sample> Sample *samples(int index) const {
        return reinterpret_cast<Sample *>(_buffers[size_t(index)].data);
    }

    /// The same buffers without their first bytes, to go on behind what was filled.
    AudioBuffers after(int64_t bytes) const;
    /// The buffers from first on, that many.
    AudioBuffers part(int first, int count) const;
    /// Fills bytes of each buffer from the one at its place in others.
    void copyFrom(const AudioBuffers &others, int64_t bytes) const;
    /// Zeroes bytes of each buffer.
    void silence(int64_t offset, int64_t bytes) const;

private:
    int _count = 0;
    std::array<AudioBuffer, Most> _buffers; // set up to _count
};

/// Memory for a number of frames, and the buffers that show where in it they lie. Starts silent.
class AudioBlock {
public:
    AudioBlock() = default;
    AudioBlock(const StreamDescription &format, int64_t frames);

    int64_t frames() const { return _frames; }
    const AudioBuffers &buffers() const { return _buffers; }

private:
    struct Free {
        void operator()(std::byte *memory) const { std::free(memory); }
    };
    std::unique_ptr<std::byte, Free> _memory;
    AudioBuffers _buffers;
    int64_t _frames = 0;
};

} // namespace platform
