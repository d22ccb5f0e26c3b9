#pragma once

#include "platform/audio/AudioBuffers.h"
#include "platform/audio/Ring.h"

namespace platform {

/// A ring of frames of one format, with as many buffers as the format has.
class FrameRing : public Ring {
public:
    FrameRing(const StreamDescription &format, int64_t capacity);
    /// Makes a ring of 32-bit floats, with a buffer for each channel.
    FrameRing(int channels, int64_t capacity) : FrameRing(StreamDescription::native(0, channels), capacity) {}
    int channels() const { return _channels; }

    /// All four return the number of frames that they moved: less than asked for when the ring is full, empty
    /// or closed.
    int64_t write(const AudioBuffers &from, int64_t frames);
    int64_t read(const AudioBuffers &to, int64_t frames);
    int64_t writeWaiting(const AudioBuffers &from, int64_t frames);
    int64_t readWaiting(const AudioBuffers &to, int64_t frames);

private:
    Stretch inBytes(Stretch frames) const {
        return {frames.position * _frameBytes, frames.length * _frameBytes};
    }

    const int _channels;
    const int64_t _frameBytes; ///< the size of a frame in each buffer
    std::vector<std::vector<std::byte>> _buffers;
};

} // namespace platform
