#pragma once

#include "app/display/WaveColumns.h"

#include <functional>
#include <memory>
#include <utility>

/// Gets the columns that a view wants to show. Where they come out of summaries, they are there at once.
/// Samples may have to be read from a disk: that happens in the background, for more than is in sight, while
/// the view shows what is known. The main thread's.
class WaveCollector {
public:
    /// Calls back on the main thread when there is more to show.
    explicit WaveCollector(const std::function<void()> &ready);

    void setSound(const QMSoundData &data, int64_t shift);

    struct Found {
        WaveColumns columns;
        bool final; ///< no: ask again when there is more
    };
    using Range = std::pair<int64_t, int64_t>; ///< columns
    /// Those that are missing of what is in sight.
    Found columns(double step, const Range &missing, const Range &visible);
    /// The single samples of some frames of the timeline, which columns() had when it was final.
    WaveColumns samples(int64_t first, int64_t end) const;

    /// Waits for all that is wanted: before printing.
    void setPatient(bool patient) { _patient = patient; }

private:
    struct State;
    void askAgainSoon();
    void read(double step, int64_t first, int64_t end);
    WaveColumns preview(double step, int64_t first, int64_t end) const;

    const std::shared_ptr<State> _state;
    bool _patient = false;
};
