#pragma once

#include "platform/audio/AudioBuffers.h"
#include "platform/audio/Ring.h"

namespace platform {

/// Frames of one format, in as many buffers as it has.
class FrameRing : public Ring {
public:
    FrameRing(const StreamDescription &format, int64_t capacity);
    /// Of 32-bit floats, each channel in a buffer of its own.
    FrameRing(int channels, int64_t capacity) : FrameRing(StreamDescription::native(0, channels), capacity) {}
    int channels() const { return _channels; }

    /// All answer how many frames they moved: fewer when the ring is full, or empty, or closed.
    int64_t write(const AudioBuffers &from, int64_t frames);
    int64_t read(const AudioBuffers &to, int64_t frames);
    int64_t writeWaiting(const AudioBuffers &from, int64_t frames);
    int64_t readWaiting(const AudioBuffers &to, int64_t frames);

private:
    Stretch inBytes(Stretch frames) const {
        return {frames.position * _frameBytes, frames.length * _frameBytes};
    }

    const int _channels;
    const int64_t _frameBytes; ///< in each buffer
    std::vector<std::vector<std::byte>> _buffers;
};

} // namespace platform
