#pragma once

#include "framework/model/QMTrackContent.h"

class QMTrack;

/// A clip of a track that is to lie earlier or later, with those that locked gaps join to it. All others stay
/// where they are: it comes to lie between them, or before or behind them all. Distances are in frames.
class ClipMove {
public:
    ClipMove(const QMTrackContent &content, int64_t frame); ///< the clip there

    /// Returns the nearest distance at which there is room. A track may not begin before the timeline.
    int64_t possible(int64_t distance) const;
    /// The track after such a move.
    QMTrackContent moved(int64_t distance) const;
    /// Does it, as one undo step. What is selected in the clip stays so.
    void apply(QMTrack &track, int64_t distance) const;

    const QMClip &clip() const { return _clip; } ///< the one that was asked for

private:
    /// The distances at which the clips lie in one stretch of silence.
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

/// What a clip of this length replaces at a place of a track: the silence of the gap there, so that what lies
/// later stays where it is.
QMSoundSelection roomForClip(const QMTrackContent &content, int64_t place, int64_t length);
