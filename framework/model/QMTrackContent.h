#pragma once

#include "framework/model/QMMarker.h"
#include "framework/model/QMSoundData.h"
#include "framework/model/QMSoundSelection.h"
#include "framework/model/QMVolumeList.h"

#include <QByteArray>
#include <optional>
#include <vector>

class QMMarkerList;

/// A silent stretch between two clips. One without frames parts two clips that touch.
struct QMGap {
    int64_t position = 0;
    int64_t length = 0;
    bool locked = false; ///< keeps its length when something before it changes its own
    /// Where a split has opened: the samples around it before the clips' ends faded, in the sound's quality,
    /// and how many frames of them lie before it. They come back when the clips touch again.
    QByteArray whole = {};
    int64_t wholeBefore = 0;

    int64_t end() const { return position + length; }
    bool operator==(const QMGap &) const = default;
};

/// Those of a sound that gets so many times the frames, which end with it.
std::vector<QMGap> scaledGaps(std::vector<QMGap> gaps, double ratio, int64_t newLength);

/// A stretch of a track between gaps.
struct QMClip {
    int64_t start, end;
    int64_t gapLength; ///< of the gap behind it
    int64_t length() const { return end - start; }
    bool operator==(const QMClip &) const = default;
};

/// A range of the timeline that an edit gave other frames. More may follow for the same edit: they say how
/// gaps behind it gave or took.
struct QMTrackSwap {
    QMSoundSelection range;
    int64_t newLength;
    bool wasEmpty = false;                 ///< the whole track, so that no sound moved
    bool sameSound = false;                ///< that was parted, joined or changed: no marker in it is lost
    bool inAllTracks = false;              ///< who takes it from each of them moves the markers, too
    std::optional<int64_t> mixedInto = {}; ///< the place from which on the range's sound is heard now
    std::vector<QMMarker> markers = {};    ///< that came along, counted from where it starts
    bool operator==(const QMTrackSwap &) const = default;
};

/// All that one edit did, in its order.
struct QMTrackEdit {
    std::vector<QMTrackSwap> swaps;
    int64_t end; ///< of the track's sound on the timeline, before it

    /// Has markers follow each swap. Those behind the track's sound belong to that of others, and stay.
    void moveMarkers(QMMarkerList &markers, bool keepsReplaced) const;
    bool operator==(const QMTrackEdit &) const = default;
};

/// What lies on a track: samples, the gaps between its clips, and its envelopes, all counted from the first
/// frame of the sound. As a value: edits work on a copy, and a track takes that over as a whole.
///
/// What is heard never lies under a gap. A track neither begins nor ends with one: it begins later instead.
struct QMTrackContent {
    struct Envelope {
        QMEnvelopeKind kind;
        QMVolumeList::Points points;
        bool operator==(const Envelope &) const = default;
    };

    QMSoundData data;
    std::vector<QMGap> gaps; ///< in their order
    std::vector<Envelope> envelopes = {};
    int64_t offset = 0; ///< of the first frame on the timeline
    int64_t fade = 0;   ///< over so many frames clips fade that move apart where a split cut their sound

    /// What edits did, one after the other: markers that follow each stay with the sound they are at.
    std::vector<QMTrackSwap> swaps = {};

    std::vector<QMClip> clips() const;
    /// Strictly inside a gap, or outside the sound.
    bool posInGap(int64_t position) const;
    /// Whether a frame is one of a gap's.
    bool frameInGap(int64_t frame) const;
    /// Where the clip around a position begins, and ends.
    int64_t clipStart(int64_t position) const;
    int64_t clipEnd(int64_t position) const;
    /// The clip at a place, or else the nearest. Of two that touch there it is the later one.
    QMClip clipNear(int64_t position) const;
    /// The same with the clips joined that touch: to the ear they are one.
    QMTrackContent withoutSplits() const;
    /// What the user gets who selects that: what of it lies in one clip, that around the middle of the
    /// previous selection.
    QMSoundSelection adjustSelection(const QMSoundSelection &selection,
                                     const QMSoundSelection &previous) const;
    /// Whether a frame is one of a clip that can lie elsewhere. The first, and those that locked gaps join to
    /// it, take the track's beginning along.
    bool canMoveClip(int64_t frame, bool canMoveBeginning) const;

    /// Makes a place in the sound for a range, which may also lie beyond its ends: then a gap leads there.
    /// Answers where it lies now.
    QMSoundSelection reach(const QMSoundSelection &range);
    /// What of the gaps lies in a range, counted from its start.
    std::vector<QMGap> gapsIn(const QMSoundSelection &range) const;
    /// Puts other samples in the place of a range, which may also lie outside the sound, with envelopes and
    /// gaps of their own if they bring some; both count from the first new frame. Clips behind it keep their
    /// place on the timeline as far as the gaps between can give or take. Answers where the new samples lie
    /// now.
    QMSoundSelection replace(const QMSoundSelection &range, const QMSoundData &by,
                             const std::vector<Envelope> &with = {}, const std::vector<QMGap> &parted = {});
    /// Parts the clip there in two, unless it begins or ends there.
    void split(int64_t position);
    /// Joins the clips around a gap; its silence stays as a part of the clip.
    void removeGap(const QMGap &gap);
    void resizeGap(QMGap gap, int64_t length);
    /// Lays the clips of a range so many frames later, or earlier, where there has to be silence, or nothing
    /// at all. All others stay where they are.
    void moveClips(const QMSoundSelection &range, int64_t distance);
    /// Keeps nothing but a range.
    void crop(const QMSoundSelection &range);
    /// Takes a stretch of time away, as from all other tracks, over several clips and gaps, and also where it
    /// lies outside the sound: all behind it comes earlier. Answers where it was.
    int64_t removeTime(const QMSoundSelection &range);

    /// Gives each clip a point at both ends of each envelope, so that edits in one never bend another.
    void settleEnvelopes();

private:
    void replaceFrames(const QMSoundSelection &range, const QMSoundData &by,
                       const std::vector<Envelope> &with);
    void part(int64_t start, const std::vector<QMGap> &parted);
    void ripple(int64_t count, int64_t growth);
    void fadeEnd(int64_t from, int64_t to, bool in);
    void fadeEnds(int64_t split, int64_t before, int64_t after);
    void open(QMGap &split);
    void close(QMGap &gap);
    int64_t trimEnds();
};
