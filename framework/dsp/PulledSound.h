#pragma once

#include "platform/audio/AudioBuffers.h"

#include <functional>
#include <vector>

/// A window over the sound of a source, around the place that is being processed. Positions count from the
/// source's first frame. The sound is silent before its beginning and after its end.
class PulledSound {
public:
    /// Fills the buffers with up to frames frames of floats, and returns how many it wrote. 0 means the end
    /// of the sound.
    using Source = std::function<int64_t(const platform::AudioBuffers &buffers, int64_t frames)>;
    /// Kept is the number of frames that stay available before each place that is processed.
    PulledSound(int channels, int64_t kept, Source source);

    int channels() const { return int(_samples.size()); }
    /// Makes all frames before end available. Does nothing if they already are.
    void pullTo(int64_t end);
    /// Tells that places before this one won't be processed any more.
    void forgetBefore(int64_t place);
    const float *at(int channel, int64_t position) const {
        return _samples[size_t(channel)].data() + (position - _first);
    }

    /// Returns true if the source has reached its end.
    bool hasEnded() const { return _ended; }
    int64_t length() const { return _length; } ///< frames received so far

private:
    int64_t pullSome(int64_t end);

    const int64_t _kept;
    const Source _source;
    std::vector<std::vector<float>> _samples; ///< one list for each channel
    int64_t _first;                           ///< the position of their first sample
    int64_t _length = 0;
    bool _ended = false;
};
