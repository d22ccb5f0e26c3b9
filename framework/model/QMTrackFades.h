#pragma once

#include "framework/model/QMTrackPiece.h"

/// Frames at one end of an edit that are changed by a fade.
struct QMTrackFade {
    int64_t position; ///< of the first frame, counted from the first new frame
    QMSoundData data;
};

/// Returns a range of a track as a piece of its own, with up to extra frames from beside it.
QMTrackPiece pieceOf(const QMTrackContent &track, const QMSoundSelection &range, int64_t extra);

/// Returns the fades at both ends of a piece that replaces a range, or the one where an empty piece lets the
/// sound around it meet. Each changes up to extra frames before that place, or behind it. Track and piece
/// must have the same quality, but the piece may have only the selected channels.
std::vector<QMTrackFade> fadesAround(const QMTrackContent &track, const QMSoundSelection &range,
                                     const QMTrackPiece &piece, int64_t extra);
