#pragma once

#include "platform/audio/Devices.h"

#include <cmath>
#include <utility>

namespace platform {

/// Counts the frames of a stream that comes from one device after another. Each device counts for itself.
/// Between two of them, the time tells how many frames are missing. One thread's at a time.
class StreamPosition {
public:
    /// What comes next is counted anew: it is another device's, or the same one was started again.
    void change() { _hasChanged = true; }

    /// Where frames stand in the stream that have this position on their device, and this time.
    int64_t of(int64_t counted, int64_t frames, double rate, AudioTime time) {
        using Seconds = std::chrono::duration<double>;
        if (std::exchange(_hasChanged, false)) {
            const double missing = _hasBegun ? Seconds(time - _end).count() * rate : 0;
            // Clocks tell the time of a turn, not of a frame.
            _offset = _next - counted + (missing > double(frames) / 2 ? std::llround(missing) : 0);
            _hasBegun = true;
        }
        _next = counted + _offset + frames;
        _end = time + std::chrono::round<AudioTime::duration>(Seconds(double(frames) / rate));
        return counted + _offset;
    }

private:
    bool _hasChanged = true;
    bool _hasBegun = false;
    int64_t _offset = 0;
    int64_t _next = 0;
    AudioTime _end; ///< of the last frames
};

} // namespace platform
