#pragma once

#include "framework/model/QMMarkerList.h"
#include "framework/model/QMSmartEdits.h"
#include "framework/model/QMTrackContent.h"

/// A piece that was copied from a track, or that will be inserted into one.
struct QMTrackPiece {
    QMSoundData data;
    /// The number of additional frames at each end, which are only used for crossfades. Without them, the
    /// piece begins or ends by itself, as a clip does.
    int64_t before = 0;
    int64_t after = 0;
    /// Their positions count from the first frame of the data.
    std::vector<QMTrackContent::Envelope> envelopes = {};
    // The positions of both count from the first frame of the piece without the additional ones:
    QMMarkerList::Markers markers = {};
    std::vector<QMGap> gaps = {}; ///< between its clips; the data is silenced there
    /// The piece is a changed version of the sound that it replaces: markers are kept even if the length
    /// changes.
    bool sameSound = false;
    /// For a piece that is shorter than the range that it replaces: the end of that range was mixed into the
    /// track from this position on, and its markers move there.
    std::optional<int64_t> mixedInto = {};
    QMSeams seams = QMSeams::Smart;

    int64_t length() const { return data.length() - before - after; }
    /// Returns the data without the additional frames.
    QMSoundData ownData() const { return data.part(before, data.length() - after); }
};

Q_DECLARE_METATYPE(QMTrackPiece)
