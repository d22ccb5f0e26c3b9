#pragma once

#include "framework/model/QMSoundData.h"

#include <vector>

/// The waveform of a sound in columns of pixels: the highest and the lowest value of each.
///
/// Columns are numbered along the whole timeline: column c shows the frames from c * step on. So a column
/// shows the same frames wherever the view is scrolled to.
struct WaveColumns {
    static constexpr int MaxLanes = 2; ///< further channels aren't shown

    double step = 1;   ///< frames per column
    int64_t shift = 0; ///< the position on the timeline at which the sound begins
    int64_t first = 0;
    int lanes = 0;
    std::vector<QMPeak> peaks = {}; ///< for each column, one peak per lane
    bool complete = true;           ///< if false, some samples are still unknown and look silent

    /// Collects columns. This is fast from 512 frames per column on; below that, samples have to be read.
    /// Samples that can't be read look silent, because playing or saving the sound will tell the user. With
    /// `patient`, it waits until all samples are known.
    static WaveColumns collect(const QMSoundData &data, int64_t shift, double step, int64_t first,
                               int64_t end, bool patient = false);
    static bool readsSamples(double step) { return step < QMSummary::Factor; }

    int64_t end() const { return lanes ? first + int64_t(peaks.size()) / lanes : first; }
    bool covers(int64_t from, int64_t to) const { return lanes && first <= from && to <= end(); }

    /// Returns these columns made from the known ones, even if those have another step. They serve as a
    /// preview.
    WaveColumns stretched(double wantedStep, int64_t from, int64_t to) const;
    /// Returns the columns with all lanes combined into one.
    WaveColumns merged() const;
};
