#pragma once

#include "framework/model/QMSoundData.h"

#include <vector>

/// Where on the timeline the frames of a take belong that was recorded while the tracks there played. Both
/// are compared again and again by the time at which they sound, so that nothing depends on how quick devices
/// are. What was recorded before they were heard, at the start and after each pause, belongs nowhere.
class TakePlaces {
public:
    explicit TakePlaces(int64_t begin) : _begin(begin) {} ///< from there on the tracks play

    /// In the part of the take that follows so many pauses, this frame was heard so many frames further on
    /// the timeline. Measured so often, whole frames needn't do.
    void note(int part, int64_t frame, double shift);

    /// A stretch of the take, and how much further it lies on the timeline.
    struct Stretch {
        int64_t start, end;
        int64_t shift;
        bool operator==(const Stretch &) const = default;
    };
    /// For a take of that length, which went on after pauses with these frames.
    std::vector<Stretch> stretches(int64_t length, const std::vector<int64_t> &joints) const;

private:
    /// While nothing lost frames, the shift stays.
    struct Run {
        int part;
        int64_t start;
        double last, sum;
        int count = 1;
    };

    const int64_t _begin;
    std::vector<Run> _runs;
};

/// The sound that begins where the first stretch could, with each in its place: silence in front where one
/// came late, and without what the next one covers.
QMSoundData laidOut(const QMSoundData &recorded, const std::vector<TakePlaces::Stretch> &stretches,
                    int64_t begin);
/// Where a frame of the take lies on the timeline, or what of it comes next.
int64_t placeOf(int64_t frame, const std::vector<TakePlaces::Stretch> &stretches);
