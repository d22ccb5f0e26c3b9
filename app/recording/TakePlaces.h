#pragma once

#include "framework/model/QMSoundData.h"

#include <cmath>
#include <vector>

class QMProcessing;

/// Where on the timeline the frames of a take belong that was recorded while the tracks there played. Both
/// are compared again and again by the time at which they sound, so that nothing depends on how quick devices
/// are, nor on how exactly their clocks agree. What was recorded before they were heard, at the start and
/// after each pause, belongs nowhere.
class TakePlaces {
public:
    explicit TakePlaces(int64_t begin) : _begin(begin) {} ///< from there on the tracks play

    /// In the part of the take that follows so many pauses, this frame was heard so many frames further on
    /// the timeline. Measured so often, whole frames needn't do.
    void note(int part, int64_t frame, double shift);

    /// A stretch of the take, and how much further its first frame lies on the timeline.
    struct Stretch {
        int64_t start, end;
        int64_t shift;
        double drift = 0; ///< what comes to that with each frame, as the clocks differ
        bool operator==(const Stretch &) const = default;

        int64_t placeOf(int64_t frame) const {
            return frame + shift + std::llround(drift * double(frame - start));
        }
    };
    /// For a take of that length, which went on after pauses with these frames.
    std::vector<Stretch> stretches(int64_t length, const std::vector<int64_t> &joints) const;

private:
    /// While nothing lost frames, the shift changes only as the clocks do.
    struct Run {
        int part;
        int64_t start, end; ///< of the measurements
        double last;
        // What a line through them needs: frames count from the start, and shifts from the first one.
        double first, frames = 0, shifts = 0, squares = 0, products = 0;
        int count = 0;

        void add(int64_t frame, double shift);
        double drift() const;
        double shiftAt(int64_t frame) const;
    };

    const int64_t _begin;
    std::vector<Run> _runs;
};

/// The sound that begins where the first stretch could, with each in its place: silence in front where one
/// came late, and without what the next one covers. Those whose clock drifted are played a little faster or
/// slower, which takes a while.
QMSoundData laidOut(const QMSoundData &recorded, const std::vector<TakePlaces::Stretch> &stretches,
                    int64_t begin, QMProcessing *task = nullptr);
/// Where a frame of the take lies on the timeline, or what of it comes next.
int64_t placeOf(int64_t frame, const std::vector<TakePlaces::Stretch> &stretches);
