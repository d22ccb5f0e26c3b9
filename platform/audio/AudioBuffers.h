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
    int64_t bytes; ///< the room at data
    int channels;  ///< the number of channels in the buffer, interleaved
};

/// The memory that holds the samples of a stream: one buffer with all channels for an interleaved stream, one
/// for each channel otherwise. The memory is borrowed, and copying this object allocates nothing, so a
/// device's thread may do it.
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

    /// Returns the same buffers without their first bytes, for filling them further.
    AudioBuffers after(int64_t bytes) const;
    /// Returns count buffers, beginning with the one at first.
    AudioBuffers part(int first, int count) const;
    /// Copies bytes into each buffer from the buffer at the same index of others.
    void copyFrom(const AudioBuffers &others, int64_t bytes) const;
    /// Sets bytes of each buffer to zero, from offset on.
    void silence(int64_t offset, int64_t bytes) const;

private:
    int _count = 0;
    std::array<AudioBuffer, Most> _buffers; // valid up to _count
};

/// Owns memory for a number of frames, and has the buffers that describe it. The memory begins as silence.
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
