#pragma once

#include "platform/audio/AudioBuffers.h"

#include <functional>
#include <vector>

namespace platform {

/// Plays sound faster or slower, and at the rate of a device, both of which may change at any moment. Unlike
/// a Resampler it is for the device's thread: once it is made it allocates nothing, and it holds back only
/// the few frames that it needs around a place. Floats, a buffer for each channel.
class Varispeed {
public:
    static constexpr int64_t Block = 128;   ///< frames that it asks for at most
    static constexpr double MostSpeed = 16; ///< frames of the source for one that comes out

    /// Fills buffers with at most so many frames, and answers how many. None: there are none at the moment.
    using Source = std::function<int64_t(const AudioBuffers &buffers, int64_t frames)>;
    Varispeed(int channels, Source source);

    /// Answers how many frames it could fill.
    int64_t process(const AudioBuffers &to, int64_t frames, double speed);

    /// Frames that came from the source and are still to be played; less than none when it went on before the
    /// next is there.
    double held() const { return double(_count) - _at; }

private:
    bool fill();
    void copy(const AudioBuffers &to, int64_t frame, int64_t count);
    void interpolate(const AudioBuffers &to, int64_t frame, double speed);

    const Source _source;
    AudioBlock _frames; ///< of the source, around the place that is played
    int64_t _count;     ///< of them
    double _at;         ///< the next one to be played
};

} // namespace platform
