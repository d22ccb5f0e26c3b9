#pragma once

#include "platform/audio/AudioBuffers.h"

#include <functional>
#include <vector>

/// The part of a source's sound around the place that is worked on. Positions count from its first frame.
/// Before that and behind its end it is silent.
class PulledSound {
public:
    /// Fills buffers of floats with at most so many frames, and answers how many. None: there are no more.
    using Source = std::function<int64_t(const platform::AudioBuffers &buffers, int64_t frames)>;
    /// It has so many frames before each place that is worked on.
    PulledSound(int channels, int64_t kept, Source source);

    int channels() const { return int(_samples.size()); }
    /// All frames up to there are there afterwards. Nothing moves if they were already.
    void pullTo(int64_t end);
    /// Nobody works on places before this one any more.
    void forgetBefore(int64_t place);
    const float *at(int channel, int64_t position) const {
        return _samples[size_t(channel)].data() + (position - _first);
    }

    /// The source has.
    bool hasEnded() const { return _ended; }
    int64_t length() const { return _length; } ///< that came so far

private:
    int64_t pullSome(int64_t end);

    const int64_t _kept;
    const Source _source;
    std::vector<std::vector<float>> _samples; ///< of each channel
    int64_t _first;                           ///< the position of the first of them
    int64_t _length = 0;
    bool _ended = false;
};
