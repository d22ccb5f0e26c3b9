#pragma once

#include <algorithm>
#include <cstdint>

/// A stretch of the timeline that is played, once or over and over.
struct QMPlayRange {
    int64_t start = 0;
    int64_t end = 0;
    int64_t from = 0; ///< where it begins the first time
    bool loops = false;

    /// Where the play head is after so many frames.
    int64_t positionAfter(int64_t frames) const {
        const int64_t position = from + frames;
        if (loops && position >= end && end > start)
            return start + (position - end) % (end - start);
        return std::min(position, end);
    }
};
