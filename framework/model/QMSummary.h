#pragma once

#include "framework/model/QMSoundQuality.h"

#include <algorithm>
#include <cstdint>
#include <vector>

/// The lowest and the highest sample of a stretch, -1 to 1. Nothing has been seen while low is above high.
struct QMPeak {
    float low = 2;
    float high = -2;

    void add(const QMPeak &other) {
        low = other.low < low ? other.low : low;
        high = other.high > high ? other.high : high;
    }
    bool operator==(const QMPeak &) const = default;
};

/// What a block of samples looks like from afar: the peaks of each channel for every 512 frames, and for ever
/// longer stretches above them, so that a view of any length looks at few of them.
class QMSummary {
public:
    static constexpr int64_t Factor = 512;

    /// The peaks of each channel in interleaved frames, to the very sample. What is not a number counts as
    /// nothing.
    static void findPeaks(const QMSoundQuality &quality, const void *samples, int64_t frames,
                          QMPeak *channels);

    QMSummary() = default;
    /// Of interleaved frames.
    QMSummary(const QMSoundQuality &quality, const void *samples, int64_t frames);

    /// Takes in the frames that follow, however few: that costs no more when there are many already.
    void append(const QMSoundQuality &quality, const void *samples, int64_t frames);

    /// The peak of a range, widened to whole stretches of 512 frames.
    QMPeak peak(int channel, int64_t from, int64_t to) const;

private:
    static constexpr int Step = 8; // stretches that one of the next level covers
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
    std::vector<std::vector<Entry>> _levels; // the finest first; channels take turns
};
