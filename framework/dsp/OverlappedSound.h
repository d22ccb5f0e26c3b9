#pragma once

#include "platform/audio/AudioBuffers.h"

#include <vector>

/// Sums pieces of sound that fade in and out and overlap. The result is normalized where the fades don't add
/// up to a constant. Positions count from its first frame.
class OverlappedSound {
public:
    explicit OverlappedSound(int channels) : _sums(size_t(channels)) {}

    /// Adds a piece that has been multiplied by these fade factors already. Frames before the next one to be
    /// taken are ignored.
    void add(int64_t position, const std::vector<float> &fade, const std::vector<std::vector<float>> &piece);
    /// Adds the next frames to the content of the buffers, and then drops them.
    void take(const platform::AudioBuffers &to, int64_t frames);

private:
    int64_t _position = 0; ///< of the next frame to be taken
    std::vector<float> _fades;
    std::vector<std::vector<float>> _sums; ///< one for each channel
};
