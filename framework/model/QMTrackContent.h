#pragma once

#include "framework/model/QMMarker.h"
#include "framework/model/QMSoundData.h"
#include "framework/model/QMSoundSelection.h"
#include "framework/model/QMVolumeList.h"

#include <QByteArray>
#include <optional>
#include <vector>

class QMMarkerList;

/// A silent stretch between two clips. A gap with length 0 separates two adjoining clips.
struct QMGap {
    int64_t position = 0;
    int64_t length = 0;
    /// The length stays the same when an edit before the gap changes the length of a clip.
    bool locked = false;
    /// For a gap that opened at a split: the original samples around the split, before the ends of the clips
    /// were faded, in the sound's quality, and the number of these frames before the split. They are restored
    /// when the clips touch again.
    QByteArray whole = {};
    int64_t wholeBefore = 0;

    int64_t end() const { return position + length; }
    bool operator==(const QMGap &) const = default;
};

/// Returns the gaps of a sound whose number of frames is multiplied by the ratio.
std::vector<QMGap> scaledGaps(std::vector<QMGap> gaps, double ratio, int64_t newLength);

/// The part of a track between two gaps.
struct QMClip {
    int64_t start, end;
    int64_t gapLength; ///< of the gap behind the clip
    int64_t length() const { return end - start; }
    bool operator==(const QMClip &) const = default;
};

/// A range of the timeline in which an edit has replaced the frames. An edit may have several of them: the
/// further ones describe how gaps behind the range have changed their lengths.
struct QMTrackSwap {
    QMSoundSelection range;
    int64_t newLength;
    bool wasEmpty = false;    ///< the track was empty, so no sound has moved
    bool sameSound = false;   ///< the sound was only split, joined or changed, so its markers are kept
    bool isGap = false;       ///< only the length of a gap has changed, so that what follows keeps its place
    bool inAllTracks = false; ///< the range is removed from all tracks, and the caller moves the markers
    std::optional<int64_t> mixedInto = {}; ///< the position into which the range's sound was mixed
    std::vector<QMMarker> markers = {};    ///< those of the new sound, with positions from its start
    bool operator==(const QMTrackSwap &) const = default;
};

/// All changes of one edit, in their order.
struct QMTrackEdit {
    std::vector<QMTrackSwap> swaps;
    int64_t end; ///< the end of the track's sound on the timeline before the edit

    /// Moves markers together with the sound. Markers behind the end of the track's sound belong to other
    /// tracks, and stay.
    void moveMarkers(QMMarkerList &markers, bool keepsReplaced) const;
    bool operator==(const QMTrackEdit &) const = default;
};

/// The content of a track: samples, the gaps between its clips, and its envelopes, with positions from the
/// first frame of the sound. This is a value: edits change a copy, which then replaces the content of the
/// track.
///
/// The samples in a gap are always silent. A track never begins or ends with a gap; it begins later instead.
struct QMTrackContent {
    struct Envelope {
        QMEnvelopeKind kind;
        QMVolumeList::Points points;
        bool operator==(const Envelope &) const = default;
    };

    QMSoundData data;
    std::vector<QMGap> gaps; ///< sorted by position
    std::vector<Envelope> envelopes = {};
    int64_t offset = 0; ///< position of the first frame on the timeline
    int64_t fade = 0;   ///< length in frames of the fades when clips move apart at a split

    /// The changes that edits have made, in their order. Markers use them to stay with their sound.
    std::vector<QMTrackSwap> swaps = {};

    std::vector<QMClip> clips() const;
    /// Returns whether a position is strictly inside a gap, or outside the sound.
    bool posInGap(int64_t position) const;
    /// Returns whether a frame belongs to a gap.
    bool frameInGap(int64_t frame) const;
    /// Return the beginning and the end of the clip around a position.
    int64_t clipStart(int64_t position) const;
    int64_t clipEnd(int64_t position) const;
    /// Returns a selection that is extended on both sides, but not beyond a gap.
    QMSoundSelection extended(const QMSoundSelection &selection, int64_t frames) const;
    /// Returns the clip at a position, or the nearest one. If two clips touch there, it is the later one.
    QMClip clipNear(int64_t position) const;
    /// Returns the same content with adjoining clips merged, because they sound like one.
    QMTrackContent withoutSplits() const;
    /// Returns the range that is really selected when the user selects this one: only its part in the clip
    /// around the middle of the previous selection.
    QMSoundSelection adjustSelection(const QMSoundSelection &selection,
                                     const QMSoundSelection &previous) const;
    /// Returns whether the clip with this frame can be moved. Moving the first clip, or one that locked gaps
    /// connect with it, also moves the beginning of the track.
    bool canMoveClip(int64_t frame, bool canMoveBeginning) const;

    /// Extends the sound by a gap if a range lies outside of it, and returns the new position of the range.
    QMSoundSelection reach(const QMSoundSelection &range);
    /// Returns whether a gap begins at a place that has exactly this length, and whose length may change.
    bool isFilledBy(int64_t length, int64_t place) const;
    /// Returns the parts of gaps that lie in a range, with positions from its start.
    std::vector<QMGap> gapsIn(const QMSoundSelection &range) const;
    /// Replaces a range, which may also lie outside the sound, by other samples. Envelopes and gaps for them
    /// are optional, with positions from the first new frame. Later clips keep their place on the timeline as
    /// far as the gaps between them allow. Returns the position of the new samples.
    QMSoundSelection replace(const QMSoundSelection &range, const QMSoundData &by,
                             const std::vector<Envelope> &with = {}, const std::vector<QMGap> &parted = {});
    /// Splits the clip at a position, unless it begins or ends there.
    void split(int64_t position);
    /// Merges the clips around a gap, whose silence becomes part of the clip.
    void removeGap(const QMGap &gap);
    void resizeGap(QMGap gap, int64_t length);
    /// Moves the clips in a range by a number of frames, which may be negative. The space there must be
    /// silent or outside the sound. All other clips stay. Where clips meet, they sound as if they had been
    /// pasted there.
    void moveClips(const QMSoundSelection &range, int64_t distance);
    /// Removes everything outside a range.
    void crop(const QMSoundSelection &range);
    /// Removes a period of time, as from all other tracks. It may include several clips and gaps, and lie
    /// outside the sound. Everything behind it moves forward. Returns the position of the cut.
    int64_t removeTime(const QMSoundSelection &range);

    /// Adds a point at both ends of each clip to every envelope, so that edits in one clip don't affect the
    /// others.
    void settleEnvelopes();

private:
    void replaceFrames(const QMSoundSelection &range, const QMSoundData &by,
                       const std::vector<Envelope> &with);
    void part(int64_t start, const std::vector<QMGap> &parted);
    void ripple(int64_t count, int64_t growth, int64_t place);
    void fadeEnds(int64_t split, int64_t before, int64_t after);
    void open(QMGap &split);
    void close(QMGap &gap);
    int64_t trimEnds();
};
