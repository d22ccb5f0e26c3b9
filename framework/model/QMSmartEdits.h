#pragma once

#include <cstdint>

/// How an edit joins what lies around it.
enum class QMSeams {
    Smart, ///< it fades over, if the user wants that
    Hard,  ///< each frame is what was there, or what is new: for edits that fade by themselves, or mend
};

/// Whether edits fade over from what was there to what is new, and over which time. The user chooses
/// ("QMSmartEdit", "QMOverlapLength").
class QMSmartEdits {
public:
    /// Frames of that rate that an edit takes along on each side, to fade over twice as many. 0: edits cut
    /// hard.
    static int64_t lengthForRate(double rate);
};
