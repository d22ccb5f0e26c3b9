#pragma once

#include "framework/model/QMTrackPiece.h"

/// The frames at one end of an edit, where the old and the new sound are crossfaded.
struct QMTrackFade {
    int64_t position; ///< of the first frame, counted from the first new frame
    QMSoundData data;
};

/// Returns the crossfades between a piece that replaces a range and the sound on both sides of it in the same
/// clip. Each one extends up to extra frames before and behind the end of the range. If there is no sound on
/// the other side, the piece is faded in or out. Track and piece must have the same channels and quality.
std::vector<QMTrackFade> fadesAround(const QMTrackContent &track, const QMSoundSelection &range,
                                     const QMTrackPiece &piece, int64_t extra);
