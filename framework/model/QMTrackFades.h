#pragma once

#include "framework/model/QMTrackPiece.h"

/// The frames around the ends of an edit, where what was there and what is new fade over.
struct QMTrackFade {
    int64_t position; ///< of the first one, counted from the first new frame
    QMSoundData data;
};

/// How a piece that replaces a range of a track joins what lies on both sides of it, within the same clip.
/// Each seam fades over up to so many frames before and behind it, and where there is nothing on the other
/// side, what was cut fades in or out. All of them have the same channels, and the track's quality.
std::vector<QMTrackFade> fadesAround(const QMTrackContent &track, const QMSoundSelection &range,
                                     const QMTrackPiece &piece, int64_t extra);
