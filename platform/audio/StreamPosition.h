#pragma once

#include "platform/audio/Devices.h"

#include <cmath>
#include <utility>

namespace platform {

/// Counts the frames of a stream that moves from device to device. Each device has a count of its own, and at
/// a change the time tells how many frames are missing or were repeated. Not thread-safe.
class StreamPosition {
public:
    /// Call this when the next frames have another count: after a change of device, or after a pause.
    void change() { _change = Change::Stream; }
    /// Call this when the count changes without a pause. A gap shorter than a turn is then ignored, because
    /// the clocks of two devices differ by as much.
    void changeClock() { _change = std::max(_change, Change::Clock); }

    /// Returns the position in the stream of frames that a device counted from counted on, and that sounded
    /// at time.
    int64_t of(int64_t counted, int64_t frames, double rate, AudioTime time) {
        using Seconds = std::chrono::duration<double>;
        const double missing = _hasBegun ? Seconds(time - _end).count() * rate : 0;
        const double error = double(_next - counted - _offset) + missing;
        // Off by over a second: the device restarted its count without notice.
        if (_change == Change::None && std::abs(error) > rate)
            changeClock();
        switch (std::exchange(_change, Change::None)) {
        case Change::Stream:
            _offset = _next - counted + std::llround(missing);
            break;
        case Change::Clock:
            _offset = _next - counted + (std::abs(missing) < double(frames) ? 0 : std::llround(missing));
            break;
        case Change::None:
            break;
        }
        _hasBegun = true;
        _next = counted + _offset + frames;
        _end = time + std::chrono::round<AudioTime::duration>(Seconds(double(frames) / rate));
        return counted + _offset;
    }

private:
    enum class Change { None, Clock, Stream };
    Change _change = Change::Stream;
    bool _hasBegun = false;
    int64_t _offset = 0;
    int64_t _next = 0;
    AudioTime _end; ///< the end of the last frames
};

} // namespace platform
