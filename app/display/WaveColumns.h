#pragma once

#include "framework/model/QMSoundData.h"

#include <vector>

/// What columns of pixels show of a sound: how far its line reaches up and down in each.
///
/// Columns are numbered along the whole timeline, and column c shows the frames from c * step on. So each
/// shows the same wherever a view is scrolled to.
struct WaveColumns {
    static constexpr int MaxLanes = 2; ///< more channels aren't shown

    double step = 1;   ///< frames a column
    int64_t shift = 0; ///< where on the timeline the sound begins
    int64_t first = 0;
    int lanes = 0;
    std::vector<QMPeak> peaks = {}; ///< lanes take turns
    bool complete = true;           ///< no: some samples are still to be looked at, and show nothing

    /// Fast where a column has 512 frames or more. Below, it reads samples. What can't be read looks empty:
    /// whoever plays or saves it tells the user why. The patient wait until all is known.
    static WaveColumns collect(const QMSoundData &data, int64_t shift, double step, int64_t first,
                               int64_t end, bool patient = false);
    static bool readsSamples(double step) { return step < QMSummary::Factor; }

    int64_t end() const { return lanes ? first + int64_t(peaks.size()) / lanes : first; }
    bool covers(int64_t from, int64_t to) const { return lanes && first <= from && to <= end(); }

    /// What is known about these columns, even if they have another step: a picture until there is a better
    /// one.
    WaveColumns stretched(double wantedStep, int64_t from, int64_t to) const;
    /// All lanes in one.
    WaveColumns merged() const;
};
