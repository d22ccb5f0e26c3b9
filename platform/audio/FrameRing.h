#pragma once

#include "platform/audio/AudioBuffers.h"
#include "platform/audio/Ring.h"

namespace platform {

/// Frames of 32-bit floats, each channel in a buffer of its own.
class FrameRing : public Ring {
public:
    FrameRing(int channels, int64_t capacity);
    int channels() const { return int(_samples.size()); }

    /// All answer how many frames they moved: fewer when the ring is full, or empty, or closed.
    int64_t write(const AudioBuffers &from, int64_t frames);
    int64_t read(const AudioBuffers &to, int64_t frames);
    int64_t writeWaiting(const AudioBuffers &from, int64_t frames);
    int64_t readWaiting(const AudioBuffers &to, int64_t frames);

private:
    std::vector<std::vector<float>> _samples;
};

} // namespace platform
