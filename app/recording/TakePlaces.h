#pragma once

#include "framework/model/QMSoundData.h"

#include <cmath>
#include <vector>

class QMProcessing;

/// Finds out where on the timeline the frames of a take belong that was recorded while tracks were playing.
/// For this, it compares again and again which frames of both sound at the same time, so that neither the
/// latency of devices nor differences between their clocks matter. Frames that were recorded before the
/// tracks could be heard, at the start and after each pause, have no place.
class TakePlaces {
public:
    explicit TakePlaces(int64_t begin) : _begin(begin) {} ///< the position at which the tracks begin to play

    /// Notes how much further on the timeline a frame was heard. `part` is the number of pauses before the
    /// frame. The shift is an average of several measurements, and therefore not a whole number.
    void note(int part, int64_t frame, double shift);

    /// A range of the take, and the shift of its first frame on the timeline.
    struct Stretch {
        int64_t start, end;
        int64_t shift;
        double drift = 0; ///< the change of the shift per frame, because the clocks differ
        bool operator==(const Stretch &) const = default;

        int64_t placeOf(int64_t frame) const {
            return frame + shift + std::llround(drift * double(frame - start));
        }
    };
    /// Returns the stretches of a take with this length. `joints` are its first frames after each pause.
    std::vector<Stretch> stretches(int64_t length, const std::vector<int64_t> &joints) const;

private:
    /// A range without lost frames, in which the shift changes only because the clocks differ.
    struct Run {
        int part;
        int64_t start, end; ///< the first and the last measured frame
        double last;
        // For linear regression: frames count from the start, and shifts from the first one.
        double first, frames = 0, shifts = 0, squares = 0, products = 0;
        int count = 0;

        void add(int64_t frame, double shift);
        double drift() const;
        double shiftAt(int64_t frame) const;
    };

    const int64_t _begin;
    std::vector<Run> _runs;
};

/// Returns the recorded sound with each stretch at its place, beginning at the earliest possible place of the
/// first one. Silence fills gaps, and overlapping parts are removed. Stretches whose clock drifted are played
/// slightly faster or slower, which takes a while.
QMSoundData laidOut(const QMSoundData &recorded, const std::vector<TakePlaces::Stretch> &stretches,
                    int64_t begin, QMProcessing *task = nullptr);
/// Returns the place of a frame on the timeline. For frames without one, returns that of the next frame that
/// has one.
int64_t placeOf(int64_t frame, const std::vector<TakePlaces::Stretch> &stretches);
