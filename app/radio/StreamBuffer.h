#pragma once

#include "platform/audio/AudioBuffers.h"

#include <QString>
#include <deque>
#include <mutex>
#include <optional>
#include <vector>

/// Sound of a station between the thread that receives it and the one that plays it, with the titles where
/// they belong. Stations send the first seconds at once, and after a pause all that was missing.
class StreamBuffer {
public:
    static constexpr double Room = 120; ///< seconds, after which a stream should wait

    void add(const float *samples, int64_t frames, double rate); ///< stereo, interleaved
    void addTitle(const QString &title);

    double seconds() const; ///< that wait

    struct Turn {
        int64_t frames = 0;
        double rate = 0;
        std::optional<QString> title; ///< that begins with it
    };
    /// Fills two buffers with the next frames, at most so many: up to a new title or another rate.
    Turn take(const platform::AudioBuffers &to, int64_t most);

private:
    struct Piece {
        std::vector<float> samples;
        double rate;
        std::optional<QString> title;
        size_t taken = 0; ///< of the samples
    };

    mutable std::mutex _mutex;
    std::deque<Piece> _pieces;
    std::optional<QString> _title; ///< of the next one
    double _seconds = 0;
};
