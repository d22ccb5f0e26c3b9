#pragma once

#include "framework/model/QMSoundQuality.h"

#include <algorithm>
#include <cstdint>
#include <vector>

/// The lowest and the highest sample of a range, between -1 and 1. While low is above high, the range is
/// empty.
struct QMPeak {
    float low = 2;
    float high = -2;

    void add(const QMPeak &other) {
        low = other.low < low ? other.low : low;
        high = other.high > high ? other.high : high;
    }
    bool operator==(const QMPeak &) const = default;
};

/// The peaks of a block of samples, for drawing long ranges: those of each channel for every 512 frames, and
/// on further levels for longer and longer stretches, so that any view needs only a few of them.
class QMSummary {
public:
    static constexpr int64_t Factor = 512;

    /// Finds the exact peaks of each channel in interleaved frames. Values that aren't a number are ignored.
    static void findPeaks(const QMSoundQuality &quality, const void *samples, int64_t frames,
                          QMPeak *channels);

    QMSummary() = default;
    /// Summarises interleaved frames.
    QMSummary(const QMSoundQuality &quality, const void *samples, int64_t frames);

    /// Adds the frames that follow, any number of them. The time doesn't depend on the frames that are
    /// already summarised.
    void append(const QMSoundQuality &quality, const void *samples, int64_t frames);

    /// Returns the peak of a range, which is extended to whole stretches of 512 frames.
    QMPeak peak(int channel, int64_t from, int64_t to) const;

private:
    static constexpr int Step = 8; // number of entries that are combined into one of the next level
    struct Entry {
        int16_t low, high;
        void add(const Entry &other) {
            low = std::min(low, other.low);
            high = std::max(high, other.high);
        }
    };
    void addToFinestLevel(const QMSoundQuality &quality, const void *samples, int64_t frames);
    void updateLevel(size_t level, int64_t from);
    int64_t entries(int level) const;

    int _channels = 1;
    int64_t _frames = 0;
    std::vector<std::vector<Entry>> _levels; // the finest level first; each has the channels interleaved
};
