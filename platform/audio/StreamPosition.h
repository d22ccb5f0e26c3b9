#pragma once

#include "platform/audio/Devices.h"

#include <cmath>
#include <utility>

namespace platform {

/// Counts the frames of a stream that comes from one device after another. Each device counts for itself.
/// Between two of them the time tells how many frames are missing, or came twice. One thread's at a time.
class StreamPosition {
public:
    /// What comes next has another count: it is another device's, or the same one's after a pause.
    void change() { _change = Change::Stream; }
    /// The same, but nobody paused. What is shorter than a turn is no gap then: clocks differ by as much.
    void changeClock() { _change = std::max(_change, Change::Clock); }

    /// Where frames stand in the stream that have this position on their device, and this time.
    int64_t of(int64_t counted, int64_t frames, double rate, AudioTime time) {
        using Seconds = std::chrono::duration<double>;
        const double missing = _hasBegun ? Seconds(time - _end).count() * rate : 0;
        const double error = double(_next - counted - _offset) + missing;
        if (_change == Change::None && std::abs(error) > rate) // a second: it counts anew without a word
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
    AudioTime _end; ///< of the last frames
};

} // namespace platform
