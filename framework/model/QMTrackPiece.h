#pragma once

#include "framework/model/QMMarkerList.h"
#include "framework/model/QMSmartEdits.h"
#include "framework/model/QMTrackContent.h"

/// What was copied of a track, or is to come into one.
struct QMTrackPiece {
    QMSoundData data;
    /// So many frames at both ends only came along to fade over.
    int64_t before = 0;
    int64_t after = 0;
    /// Whether the sound itself begins and ends with the piece, rather than being cut there.
    bool clipStart = true;
    bool clipEnd = true;
    std::vector<QMTrackContent::Envelope> envelopes = {}; ///< counted from the first frame of the data
    // Both counted from the first frame of the piece itself:
    QMMarkerList::Markers markers = {};
    std::vector<QMGap> gaps = {}; ///< between its clips; whatever the data has there is silenced
    /// It is what was there, changed: markers stay with their sound when that gets another length.
    bool sameSound = false;
    /// For a piece that is shorter than what it replaces: the frames at the end of that were mixed into the
    /// track from this place on, and their markers go there.
    std::optional<int64_t> mixedInto = {};
    QMSeams seams = QMSeams::Smart;

    int64_t length() const { return data.length() - before - after; }
    QMSoundData ownData() const { return data.part(before, data.length() - after); } ///< without those
};

Q_DECLARE_METATYPE(QMTrackPiece)
