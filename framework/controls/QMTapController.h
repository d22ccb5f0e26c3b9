#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

class QAbstractButton;

/// Hears a tempo in the rhythm in which the user taps.
class QMTapController {
public:
    /// A tap at a time in microseconds. Answers beats a minute, once the taps are steady.
    std::optional<double> tap(int64_t now);

private:
    std::optional<int64_t> _lastTap;
    std::vector<double> _tempi; ///< of the latest intervals
};

/// Makes a button one to tap a tempo on. A tap counts when it goes down, not when it comes up.
void tapOn(QAbstractButton *button, const std::function<void(double tempo)> &take);
