#include "framework/model/QMTrackFades.h"

#include "framework/model/QMSoundMixing.h"

#include <algorithm>

QMTrackPiece pieceOf(const QMTrackContent &track, const QMSoundSelection &range, int64_t extra) {
    const QMSoundSelection whole = track.extended(range, extra);
    return {track.data.part(whole.start(), whole.end()), range.start() - whole.start(),
            whole.end() - range.end()};
}

// Both return frames of a piece itself.

static QMSoundData startOf(const QMTrackPiece &piece, int64_t frames) {
    return piece.data.part(piece.before, piece.before + std::min(frames, piece.length()));
}

static QMSoundData endOf(const QMTrackPiece &piece, int64_t frames) {
    const int64_t end = piece.data.length() - piece.after;
    return piece.data.part(std::max(end - frames, piece.before), end);
}

/// Returns whether two sounds hardly differ, as before and after a document was saved.
static bool isSame(const QMSoundData &one, const QMSoundData &other) {
    const auto gain = [](double gain) { return [=](int64_t) { return gain; }; };
    return one.length() == other.length() &&
           isSilent(mixSounds({{one, gain(1)}, {other, gain(-1)}}, one.length()));
}

/// Returns a sound as it was before it may have been faded, or nothing if it doesn't come from the original.
static QMSoundData unfaded(const QMSoundData &sound, const QMSoundData &original, bool in) {
    if (isSame(sound, original))
        return sound;
    return isSame(sound, faded(original, in)) ? original : QMSoundData(sound.quality());
}

/// Returns the frames that change where one sound ends and the next one begins. Either may be empty. The
/// last clip of the first one has that many frames.
///
/// The first sound gives way before that place, to the frames that preceded the second one where it comes
/// from. So each sound begins with its whole attack, and nothing is heard of what once followed the first
/// one.
static QMTrackFade fadeAt(int64_t place, const QMTrackPiece &left, int64_t lastClip,
                          const QMTrackPiece &right, int64_t extra) {
    const QMSoundData before = right.data.part(0, right.before);
    if (isSilent(endOf(left, extra))) { // or empty
        const QMSoundData start = startOf(right, extra);
        return {place, endsSilent(before, extra) ? start : faded(start, true)};
    }

    // Sounds that belong together need no fade, and lose the one that they got while they were alone: here
    // the second one followed the first one before.
    const int64_t end = left.data.length() - left.after;
    const QMSoundData next = left.data.part(end, end + std::min(left.after, right.length()));
    if (const QMSoundData start = unfaded(startOf(right, next.length()), next, true); start.length() > 0)
        return {place, start};
    const int64_t most = std::min(extra, lastClip / 4); // leaves most of a short clip alone
    if (right.before == 0) {
        // A repeated loop stays as it is: its beginning followed its end, or nothing did.
        const QMSoundData behind = right.data.part(right.data.length() - right.after, right.data.length());
        const QMSoundData last = unfaded(endOf(left, extra), endOf(right, extra), false);
        if (last.length() > 0 && isSame(behind, startOf(right, right.after)))
            return {place - last.length(), last};
        if (left.after == 0)
            return {place, before}; // nothing changes: both end by themselves, as loops do
        return {place - most, faded(endOf(left, most), false)};
    }

    const int64_t frames = std::min(most, right.before);
    const QMSoundData last = endOf(left, frames);
    const bool isFaded = endsSilent(last, extra); // such as the end of a track
    return {place - frames,
            mixSounds({{last, [=](int64_t i) { return isFaded ? 1 : 1 - fadeGain(i, frames); }},
                       {before.part(right.before - frames, right.before),
                        [=](int64_t i) { return fadeGain(i, frames); }}},
                      frames)};
}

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

    if (length == 0)
        return {fadeAt(0, left, start - clipStart, right, extra)};
    const int64_t lastClip = length - (piece.gaps.empty() ? 0 : piece.gaps.back().end());
    return {fadeAt(0, left, start - clipStart, piece, extra), fadeAt(length, piece, lastClip, right, extra)};
}
