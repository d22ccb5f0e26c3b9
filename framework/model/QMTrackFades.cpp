#include "framework/model/QMTrackFades.h"

#include "framework/model/QMSoundMixing.h"

#include <algorithm>

/// Replaces a part of a sound by silence.
static void silence(QMSoundData &data, int64_t from, int64_t to) {
    data = data.replaced(from, to, QMSoundData::silence(data.quality(), to - from));
}

void endAtPauses(QMTrackPiece &piece, const QMTrackPiece &original) {
    const int64_t start = piece.before, end = piece.data.length() - piece.after;
    const int64_t oldStart = original.before, oldEnd = original.data.length() - original.after;
    const bool begins = start > 0 && pausesBefore(original.data, oldStart),
               ends = piece.after > 0 && pausesBehind(original.data, oldEnd) && pausesBehind(piece.data, end);
    // The end of the last hit doesn't belong to a pause that follows it, nor the next hit to one before it.
    if (!begins && pausesBehind(original.data, oldStart))
        silence(piece.data, 0, start);
    if (!ends && pausesBefore(original.data, oldEnd))
        silence(piece.data, end, piece.data.length());
    piece.data = piece.data.part(begins ? start : 0, ends ? end : piece.data.length());
    piece.before = begins ? 0 : piece.before;
    piece.after = ends ? 0 : piece.after;
    piece.clipStart |= begins;
    piece.clipEnd |= ends;
}

QMTrackPiece pieceOf(const QMTrackContent &track, const QMSoundSelection &range, int64_t extra) {
    const QMSoundSelection whole = track.extended(range, extra);
    const int64_t before = range.start() - whole.start(), after = whole.end() - range.end();
    QMTrackPiece piece{track.data.part(whole.start(), whole.end()), before, after, before == 0, after == 0};
    endAtPauses(piece, QMTrackPiece(piece));
    return piece;
}

/// Returns frames of a piece, counted from its start, with silence where it has none.
static QMSoundData partOf(const QMTrackPiece &piece, int64_t from, int64_t to) {
    const int64_t start = std::clamp(piece.before + from, int64_t(0), piece.data.length());
    const int64_t end = std::clamp(piece.before + to, start, piece.data.length());
    const QMSoundData known =
        QMSoundData::silence(piece.data.quality(), std::clamp<int64_t>(-from - piece.before, 0, to - from))
            .joined(piece.data.part(start, end));
    return known.joined(QMSoundData::silence(piece.data.quality(), to - from - known.length()));
}

namespace {

/// The place where one piece ends and the next one begins. One of them may be empty. Each has a number of
/// frames that a fade may change.
struct Seam {
    int64_t place;
    const QMTrackPiece &left, &right;
    int64_t mostLeft, mostRight;

    /// Returns frames of the piece on the left, counted from its end.
    QMSoundData leftPart(int64_t from, int64_t to) const {
        return partOf(left, left.length() + from, left.length() + to);
    }

    /// Returns a fade to or from silence, if a piece was cut here, and would click.
    std::optional<QMTrackFade> fadeAlone() const {
        if (right.length() > 0 && !right.clipStart)
            return QMTrackFade{place, faded(partOf(right, 0, mostRight), true),
                               partOf(right, -right.before, mostRight)};
        if (left.length() > 0 && !left.clipEnd)
            return QMTrackFade{place - mostLeft, faded(leftPart(-mostLeft, 0), false),
                               leftPart(-mostLeft, left.after)};
        return {};
    }

    /// Does nothing where both pieces end by themselves, or where one was made to continue the other.
    std::optional<QMTrackFade> crossfade() const {
        if ((!left.clipEnd && left.after == 0) || (!right.clipStart && right.before == 0))
            return {};
        int64_t before = std::min(mostLeft, right.before), behind = std::min(mostRight, left.after);
        // If only one of them ends by itself, the other one goes on under it. The softer that is, the quicker
        // it can give way. Beside silence it fades by itself, on both sides of the seam.
        if (left.clipEnd && before > 0) {
            const float level = loudest(leftPart(-before, 0));
            if (level < QuietLevel)
                behind = mostRight;
            else
                before = fitted(before, loudest(partOf(right, -before, 0)) / level);
        }
        if (right.clipStart && behind > 0) {
            const float level = loudest(partOf(right, 0, behind));
            if (level < QuietLevel)
                before = mostLeft;
            else // The crossfade is short, because a drum hit needs its attack.
                behind = fitted(behind, loudest(leftPart(0, behind)) / level / 4);
        }
        const double frames = double(before + behind);
        return QMTrackFade{
            place - before,
            mixSounds({{leftPart(-before, behind), [=](int64_t i) { return 1 - double(i) / frames; }},
                       {partOf(right, -before, behind), [=](int64_t i) { return double(i) / frames; }}},
                      before + behind)};
    }

    static int64_t fitted(int64_t frames, float share) {
        return int64_t(double(frames) * std::min(share, 1.0F));
    }
};

} // namespace

std::vector<QMTrackFade> fadesAround(const QMTrackContent &track, const QMSoundSelection &range,
                                     const QMTrackPiece &piece, int64_t extra) {
    if (extra == 0)
        return {};
    const auto part = [&](int64_t from, int64_t to) {
        const QMSoundQuality &quality = piece.data.quality();
        if (from >= to)
            return QMTrackPiece{QMSoundData(quality)};
        QMTrackPiece part = pieceOf(track, {from, to}, extra);
        if (quality != track.data.quality())
            part.data = takeChannels(part.data, range.mask()).value();
        return part;
    };
    const int64_t start = range.start(), end = range.end(), length = piece.length();
    const int64_t clipStart = track.posInGap(start) ? start : track.clipStart(start);
    const int64_t clipEnd = track.posInGap(end) ? end : track.clipEnd(end);
    const QMTrackPiece left = part(std::max(clipStart, start - extra), start),
                       right = part(end, std::min(clipEnd, end + extra));

    // Fades leave most of a short piece alone, and don't extend beyond its first or last clip.
    const int64_t most = std::min(extra, length / 4);
    const int64_t first = piece.gaps.empty() ? most : std::min(most, piece.gaps.front().position);
    const int64_t last = piece.gaps.empty() ? most : std::min(most, length - piece.gaps.back().end());
    const int64_t half = (length + start - clipStart + clipEnd - end) / 2;
    std::vector<QMTrackFade> fades;
    const auto add = [&](Seam seam) {
        const bool joins = seam.left.length() > 0 && seam.right.length() > 0;
        if (!joins) {
            seam.mostLeft = std::min(seam.mostLeft, half);
            seam.mostRight = std::min(seam.mostRight, half);
        }
        const std::optional<QMTrackFade> fade = joins ? seam.crossfade() : seam.fadeAlone();
        if (fade && fade->data.length() > 0)
            fades.push_back(*fade);
    };
    if (length > 0) {
        add({0, left, piece, left.length(), first});
        add({length, piece, right, last, right.length()});
    } else {
        add({0, left, right, left.length(), right.length()});
    }
    return fades;
}
