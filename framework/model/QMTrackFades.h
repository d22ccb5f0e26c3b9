#pragma once

#include "framework/model/QMTrackPiece.h"

/// Frames at one end of an edit that are changed by a fade.
struct QMTrackFade {
    int64_t position; ///< of the first frame, counted from the first new frame
    QMSoundData data;
    /// Where a sound was cut, and there is none to crossfade with: the same frames before they were faded,
    /// and those that were beside them.
    std::optional<QMSoundData> whole = {};
};

/// Makes a piece begin and end as a clip does where it was cut between a pause and the sound beside it. An
/// effect may have filled the pause, such as the one before a hit, so the original is judged. But its echo
/// may go on behind the piece.
void endAtPauses(QMTrackPiece &piece, const QMTrackPiece &original);

/// Returns a range of a track as a piece of its own, with up to extra frames from beside it.
QMTrackPiece pieceOf(const QMTrackContent &track, const QMSoundSelection &range, int64_t extra);

/// Returns the crossfades between a piece that replaces a range and the sound on both sides of it in the same
/// clip. Each one extends up to extra frames before and behind the end of the range. If there is no sound on
/// the other side, the piece is faded in or out. Track and piece must have the same channels and quality.
std::vector<QMTrackFade> fadesAround(const QMTrackContent &track, const QMSoundSelection &range,
                                     const QMTrackPiece &piece, int64_t extra);
