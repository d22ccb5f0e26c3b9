#pragma once

#include <cstdint>

/// How an edit joins the sound on both sides of it.
enum class QMSeams {
    Smart, ///< crossfades, if the user has chosen that
    Hard,  ///< never fades: for edits that fade by themselves, or repair sound
};

/// The user's choice whether edits crossfade with the sound around them, and for how long ("QMSmartEdit",
/// "QMOverlapLength").
class QMSmartEdits {
public:
    /// Returns the number of frames at that rate by which a copied piece is extended on each side, and which
    /// a crossfade has. Returns 0 if edits cut without fades.
    static int64_t lengthForRate(double rate);
};
