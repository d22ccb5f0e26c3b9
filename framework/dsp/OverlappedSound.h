#pragma once

#include "platform/audio/AudioBuffers.h"

#include <vector>

/// Sound that is put together from pieces that fade in and out and lie over each other. Where their fades
/// don't add up to the same everywhere, it gets no louder or quieter. Positions count from its first frame.
class OverlappedSound {
public:
    explicit OverlappedSound(int channels) : _sums(size_t(channels)) {}

    /// The piece is faded already, by these factors. What lies before the next frame to be taken is left out.
    void add(int64_t position, const std::vector<float> &fade, const std::vector<std::vector<float>> &piece);
    /// Adds the next frames to what the buffers hold, and forgets them.
    void take(const platform::AudioBuffers &to, int64_t frames);

private:
    int64_t _position = 0; ///< of the next frame
    std::vector<float> _fades;
    std::vector<std::vector<float>> _sums; ///< of each channel
};
