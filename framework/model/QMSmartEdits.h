#pragma once

#include <cstdint>

/// Whether edits fade over from what was there to what is new, and over which time. The user chooses
/// ("QMSmartEdit", "QMOverlapLength").
class QMSmartEdits {
public:
    /// Frames of that rate that an edit takes along on each side, to fade over twice as many. 0: edits cut
    /// hard.
    static int64_t lengthForRate(double rate);

    /// For as long as it lives, edits cut hard.
    class Off {
    public:
        Off();
        ~Off();
        Off(const Off &) = delete;
        Off &operator=(const Off &) = delete;
    };
};
