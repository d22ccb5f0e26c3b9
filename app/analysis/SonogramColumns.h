#pragma once

#include "framework/dsp/SonogramAnalysis.h"
#include "framework/model/QMSoundData.h"

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <utility>

/// The levels of a column's rows in dB, from top to bottom.
using SonogramColumn = std::vector<float>;

/// The sound and the settings from which columns are made. Columns are numbered along the sound: column c
/// shows the frames from c * step on, wherever a view is scrolled to.
struct SonogramSource {
    QMSoundData data;
    SonogramAnalysis analysis;
    double step; ///< frames per column

    /// Returns how many blocks are analysed for a column. They overlap by half, so that no frame is missed.
    /// Each cell shows the loudest block.
    int blocksPerColumn() const;
};

using ColumnRange = std::pair<int64_t, int64_t>;

/// Makes columns on all cores, and passes each to `take` on the thread that made it. With `quickly`, only the
/// middle of each column is analysed. Ends early when cancelled. Samples that can't be read look silent.
void makeColumns(const SonogramSource &source, const std::vector<int64_t> &columns, bool quickly,
                 const std::atomic<bool> &cancelled,
                 const std::function<void(int64_t column, SonogramColumn &&made)> &take);

/// Makes the columns of a view in the background: first with `quickly`, so that all of them appear soon, and
/// then completely. Finished columns are kept while they are near the visible part. Use it on the main
/// thread.
class SonogramCollector {
public:
    /// `ready` is called on the main thread when there is more to show.
    explicit SonogramCollector(const std::function<void()> &ready);
    ~SonogramCollector();

    void show(const SonogramSource &source, const ColumnRange &visible);
    const SonogramColumn *column(int64_t index) const; ///< null if it isn't known yet

private:
    struct Job;
    struct Made {
        SonogramColumn column;
        bool isWhole;
    };
    struct State;

    void start(const ColumnRange &visible);

    const std::shared_ptr<State> _state;
};
