#pragma once

#include <algorithm>
#include <cstdint>

/// A range of the timeline that is played once or in a loop.
struct QMPlayRange {
    int64_t start = 0;
    int64_t end = 0;
    int64_t from = 0; ///< the position at which playing begins the first time
    bool loops = false;

    /// Returns the position after playing that many frames.
    int64_t positionAfter(int64_t frames) const {
        const int64_t position = from + frames;
        if (loops && position >= end && end > start)
            return start + (position - end) % (end - start);
        return std::min(position, end);
    }
};
