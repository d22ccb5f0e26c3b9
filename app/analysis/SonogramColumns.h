#pragma once

#include "framework/dsp/SonogramAnalysis.h"
#include "framework/model/QMSoundData.h"

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <utility>

/// The level of each row in dB, from the top.
using SonogramColumn = std::vector<float>;

/// Columns are numbered along the sound, and column c shows the frames from c * step on. So each shows the
/// same wherever a view is scrolled to.
struct SonogramSource {
    QMSoundData data;
    SonogramAnalysis analysis;
    double step; ///< frames a column

    /// Of blocks that overlap by half, so that each frame counts: a cell shows the loudest of them.
    int blocksPerColumn() const;
};

using ColumnRange = std::pair<int64_t, int64_t>;

/// Makes columns on all cores, and hands over each on the thread that made it. Quick ones show only their
/// middles. Ends when it is cancelled. What can't be read looks silent.
void makeColumns(const SonogramSource &source, const std::vector<int64_t> &columns, bool quickly,
                 const std::atomic<bool> &cancelled,
                 const std::function<void(int64_t column, SonogramColumn &&made)> &take);

/// Has the columns that a view shows made in the background: at first quick ones, so that the view has all
/// of them at once, and then whole ones. Those that are made stay as long as they are near. The main
/// thread's.
class SonogramCollector {
public:
    /// Calls back on the main thread when there is more to show.
    explicit SonogramCollector(const std::function<void()> &ready);
    ~SonogramCollector();

    void show(const SonogramSource &source, const ColumnRange &visible);
    const SonogramColumn *column(int64_t index) const; ///< null: there is none yet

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
