#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

class QAbstractButton;

/// Finds the tempo of the user's taps.
class QMTapController {
public:
    /// Adds a tap at a time in microseconds. Returns beats a minute, or no value until the taps are steady.
    std::optional<double> tap(int64_t now);

private:
    std::optional<int64_t> _lastTap;
    std::vector<double> _tempi; ///< those of the latest intervals
};

/// Lets the user tap a tempo on a button, and calls take with it. A tap counts when the button is pressed,
/// not when it is released.
void tapOn(QAbstractButton *button, const std::function<void(double tempo)> &take);
