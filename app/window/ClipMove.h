#pragma once

#include "framework/model/QMTrackContent.h"

class QMTrack;

/// Moves a clip of a track, together with the clips that locked gaps join to it. All others stay where they
/// are: the clip moves into the silence between, before or behind them. Distances are in frames.
class ClipMove {
public:
    ClipMove(const QMTrackContent &content, int64_t frame); ///< moves the clip at this frame

    /// Returns the nearest possible distance, for which there is room. A track can't begin before the
    /// timeline.
    int64_t possible(int64_t distance) const;
    /// Returns the content of the track after a move by this distance.
    QMTrackContent moved(int64_t distance) const;
    /// Moves the clip, as one undo step. A selection inside it moves along.
    void apply(QMTrack &track, int64_t distance) const;

    const QMClip &clip() const { return _clip; } ///< the clip at the frame, without those that move along

private:
    /// The distances that bring the clips into one stretch of silence.
    struct Way {
        int64_t shortest, longest;
    };
    std::vector<Way> ways() const;
    bool isFirst() const { return _first == 0; }
    bool isLast() const { return _last == _content.gaps.size(); }

    const QMTrackContent _content;
    QMClip _clip;
    // Clip i lies between the gaps i - 1 and i.
    size_t _first, _last;
    QMSoundSelection _range; ///< of all clips that move
};

/// Returns the part of a track that a clip replaces when it is inserted at a place. In a gap, this is silence
/// of the clip's length, so that later clips stay where they are.
QMSoundSelection roomForClip(const QMTrackContent &content, int64_t place, int64_t length);
