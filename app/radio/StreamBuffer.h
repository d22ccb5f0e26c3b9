#pragma once

#include "platform/audio/AudioBuffers.h"

#include <QString>
#include <deque>
#include <mutex>
#include <optional>
#include <vector>

/// Passes a station's sound, with titles at the right places, from the thread that receives it to the one
/// that plays it. Stations send the first seconds at once and, after an interruption, everything that was
/// missed.
class StreamBuffer {
public:
    static constexpr double Room = 120; ///< the seconds after which the station should wait

    void add(const float *samples, int64_t frames, double rate); ///< interleaved stereo
    void addTitle(const QString &title);
    void addGap(); ///< notes that sound may be missing before the next frames

    double seconds() const; ///< the length of the sound in the buffer

    /// Describes the place where some frames begin.
    struct Place {
        bool isAfterGap = false;
        std::optional<QString> title; ///< set if a new title begins there
    };
    struct Turn {
        int64_t frames = 0;
        double rate = 0;
        Place begin;
    };
    /// Fills two buffers, one for each channel, with up to `most` frames. Ends earlier at a gap or a new
    /// title, or if the rate changes.
    Turn take(const platform::AudioBuffers &to, int64_t most);

private:
    struct Piece {
        std::vector<float> samples;
        double rate;
        Place begin;
        size_t taken = 0; ///< the number of samples that have been taken
    };

    mutable std::mutex _mutex;
    std::deque<Piece> _pieces;
    Place _next; ///< where the next piece begins
    double _seconds = 0;
};
