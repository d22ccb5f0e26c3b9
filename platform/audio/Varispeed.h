#pragma once

#include "platform/audio/AudioBuffers.h"

#include <functional>
#include <vector>

namespace platform {

/// Plays sound faster or slower, and at the rate of a device. Speed and rate may change at any moment. Unlike
/// a Resampler, it suits the device's thread: it allocates memory only when it is constructed, and holds back
/// only the few frames that it needs around a position. Samples are floats, with a buffer for each channel.
class Varispeed {
public:
    /// The largest number of frames that it requests from the source at once.
    static constexpr int64_t Block = 128;
    static constexpr double MostSpeed = 16; ///< frames of the source for each output frame

    /// Fills the buffers with up to frames frames, and returns how many it wrote: 0 if there are none at the
    /// moment.
    using Source = std::function<int64_t(const AudioBuffers &buffers, int64_t frames)>;
    Varispeed(int channels, Source source);

    /// Returns how many frames it could fill.
    int64_t process(const AudioBuffers &to, int64_t frames, double speed);

    /// Returns the number of frames that came from the source and are still to be played. It is negative when
    /// the position is ahead of the frames that have arrived.
    double held() const { return double(_count) - _at; }

private:
    bool fill();
    void copy(const AudioBuffers &to, int64_t frame, int64_t count);
    void interpolate(const AudioBuffers &to, int64_t frame, double speed);

    const Source _source;
    AudioBlock _frames; ///< frames of the source around the current position
    int64_t _count;     ///< of valid frames in _frames
    double _at;         ///< the position in _frames of the next frame to play
};

} // namespace platform
