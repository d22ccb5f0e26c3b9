#pragma once

#include "app/display/WaveColumns.h"

#include <functional>
#include <memory>
#include <utility>

/// Collects the columns that a view shows. Those that come from summaries are available at once. If samples
/// have to be read, possibly from a disk, that happens in the background and for more than the visible part.
/// Meanwhile the view shows a preview. Use it on the main thread.
class WaveCollector {
public:
    /// `ready` is called on the main thread when there is more to show.
    explicit WaveCollector(const std::function<void()> &ready);

    void setSound(const QMSoundData &data, int64_t shift);

    struct Found {
        WaveColumns columns;
        bool final; ///< if false, ask again after `ready`
    };
    using Range = std::pair<int64_t, int64_t>; ///< columns
    /// Returns the missing columns of the visible range.
    Found columns(double step, const Range &missing, const Range &visible);
    /// Returns the single samples of these frames of the timeline. Call it only after columns() has returned
    /// final ones for them.
    WaveColumns samples(int64_t first, int64_t end) const;

    /// Makes columns() wait for all samples, as printing needs it.
    void setPatient(bool patient) { _patient = patient; }

private:
    struct State;
    void askAgainSoon();
    void read(double step, int64_t first, int64_t end);
    WaveColumns preview(double step, int64_t first, int64_t end) const;

    const std::shared_ptr<State> _state;
    bool _patient = false;
};
