#pragma once

#include <cstdint>
#include <optional>
#include <vector>

/// Hears a tempo in the rhythm in which the user taps.
class QMTapController {
public:
    /// A tap at a time in microseconds. Answers beats a minute, once the taps are steady.
    std::optional<double> tap(int64_t now);

private:
    std::optional<int64_t> _lastTap;
    std::vector<double> _tempi; ///< of the latest intervals
};
