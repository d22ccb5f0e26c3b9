#include "framework/model/QMTrackContent.h"

#include "framework/model/MarkerCuts.h"
#include "framework/model/QMMarkerList.h"
#include "framework/model/QMSoundMixing.h"
#include "framework/model/QMTrackFades.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <utility>

using Points = QMVolumeList::Points;

std::vector<QMGap> scaledGaps(std::vector<QMGap> gaps, double ratio, int64_t newLength) {
    for (QMGap &gap : gaps) {
        const int64_t start = std::min(scaledPosition(gap.position, ratio), newLength);
        gap = {start, std::min(scaledPosition(gap.end(), ratio), newLength) - start, gap.locked};
    }
    return gaps;
}

void QMTrackEdit::moveMarkers(QMMarkerList &markers, bool keepsReplaced) const {
    const QMMarkerList::Markers &all = markers.markers();
    const auto behind =
        swaps.front().wasEmpty
            ? all.end()
            : std::ranges::find_if(all, [&](const auto &marker) { return marker.position > end; });
    const auto followers = std::make_shared<QMMarkerList>(QMMarkerList::Markers(all.begin(), behind));
    for (const QMTrackSwap &swap : swaps)
        swap.newLength == 0 && !swap.mixedInto && !swap.isGap ? cutMarkers(*followers, swap.range, end)
                                                              : followers->follow(swap, keepsReplaced);
    QMMarkerList::Markers moved = followers->markers();
    moved.insert(moved.end(), behind, all.end());
    markers.replaceMarkersWith(moved);
}

std::vector<QMClip> QMTrackContent::clips() const {
    std::vector<QMClip> clips;
    int64_t start = 0;
    for (const QMGap &gap : gaps) {
        clips.push_back({start, gap.position, gap.length});
        start = gap.end();
    }
    clips.push_back({start, data.length(), 0});
    return clips;
}

bool QMTrackContent::posInGap(int64_t position) const {
    if (position < 0 || position > data.length())
        return true;
    return std::any_of(gaps.begin(), gaps.end(),
                       [=](const QMGap &gap) { return gap.position < position && position < gap.end(); });
}

bool QMTrackContent::frameInGap(int64_t frame) const {
    return std::any_of(gaps.begin(), gaps.end(),
                       [=](const QMGap &gap) { return gap.position <= frame && frame < gap.end(); });
}

int64_t QMTrackContent::clipStart(int64_t position) const {
    int64_t start = 0;
    for (const QMGap &gap : gaps)
        if (gap.end() <= position)
            start = gap.end();
    return start;
}

int64_t QMTrackContent::clipEnd(int64_t position) const {
    const auto next =
        std::find_if(gaps.begin(), gaps.end(), [=](const QMGap &gap) { return gap.position >= position; });
    return next == gaps.end() ? data.length() : next->position;
}

QMSoundSelection QMTrackContent::extended(const QMSoundSelection &selection, int64_t frames) const {
    if (selection.isEmpty() && posInGap(selection.start()))
        return selection;
    int64_t start = std::max(selection.start() - frames, clipStart(selection.start()));
    int64_t end = std::min(selection.end() + frames, clipEnd(selection.end()));
    if (!selection.isEmpty() && frameInGap(selection.start()))
        start = selection.start();
    if (!selection.isEmpty() && frameInGap(selection.end() - 1))
        end = selection.end();
    return {start, std::max(start, end), selection.mask()};
}

QMClip QMTrackContent::clipNear(int64_t position) const {
    const auto distance = [=](const QMClip &clip) {
        return std::max({clip.start - position, position - clip.end, int64_t(0)});
    };
    const std::vector<QMClip> clips = this->clips();
    return *std::min_element(clips.rbegin(), clips.rend(),
                             [&](const QMClip &a, const QMClip &b) { return distance(a) < distance(b); });
}

QMTrackContent QMTrackContent::withoutSplits() const {
    QMTrackContent content = *this;
    std::erase_if(content.gaps, [](const QMGap &gap) { return gap.length == 0; });
    return content;
}

QMSoundSelection QMTrackContent::adjustSelection(const QMSoundSelection &selection,
                                                 const QMSoundSelection &previous) const {
    if (selection.isEmpty()) {
        const int64_t place = std::max(selection.start(), -offset);
        return {place, place, selection.mask()};
    }
    const int64_t middle = previous.center();
    const std::vector<QMClip> clips = this->clips();
    // At the border between two clips, the direction of the selection decides.
    const bool forwards = selection.end() > previous.end();
    const auto holds = [&](const QMClip &clip) {
        return forwards ? clip.start <= middle && middle < clip.end
                        : clip.start < middle && middle <= clip.end;
    };
    auto clip = std::ranges::find_if(clips, holds);
    if (clip == clips.end())
        clip = std::ranges::find_if(
            clips, [&](const QMClip &each) { return each.start <= middle && middle <= each.end; });
    if (clip != clips.end())
        return {std::clamp(selection.start(), clip->start, clip->end),
                std::clamp(selection.end(), clip->start, clip->end), selection.mask()};
    if (!previous.isEmpty())
        return {middle, middle};
    const bool atStart =
        std::abs(previous.start() - selection.start()) > std::abs(previous.start() - selection.end());
    const int64_t place = atStart ? selection.start() : selection.end();
    return {place, place};
}

bool QMTrackContent::canMoveClip(int64_t frame, bool canMoveBeginning) const {
    if (posInGap(frame))
        return false;
    const auto gap = std::ranges::find(gaps, false, &QMGap::locked);
    return canMoveBeginning || (gap != gaps.end() && frame > gap->position);
}

bool QMTrackContent::isFilledBy(int64_t length, int64_t place) const {
    return std::ranges::any_of(gaps, [=](const QMGap &gap) {
        return gap.position == place && gap.length == length && length > 0 && !gap.locked;
    });
}

std::vector<QMGap> QMTrackContent::gapsIn(const QMSoundSelection &range) const {
    std::vector<QMGap> inside;
    for (const QMGap &gap : gaps) {
        const int64_t start = std::max(gap.position, range.start()), end = std::min(gap.end(), range.end());
        // A gap without frames is a split.
        const bool parts = range.start() < gap.position && gap.position < range.end();
        if (start < end || parts)
            inside.push_back({start - range.start(), end - start, gap.locked});
    }
    return inside;
}

/// Returns the remaining gaps when a range is replaced by that many frames.
static std::vector<QMGap> gapsAround(const std::vector<QMGap> &gaps, const QMSoundSelection &range,
                                     int64_t newLength) {
    const int64_t growth = newLength - range.length();
    std::vector<QMGap> rest;
    for (const QMGap &gap : gaps) {
        if (gap.position >= range.end() || gap.end() <= range.start()) {
            rest.push_back(gap);
            rest.back().position += gap.position >= range.end() ? growth : 0;
            continue;
        }
        if (gap.position < range.start())
            rest.push_back({gap.position, range.start() - gap.position, gap.locked});
        if (gap.end() > range.end())
            rest.push_back({range.end() + growth, gap.end() - range.end(), gap.locked});
    }
    return rest;
}

/// Merges adjoining gaps.
static void join(std::vector<QMGap> &gaps) {
    std::vector<QMGap> joined;
    for (const QMGap &gap : gaps) {
        if (!joined.empty() && joined.back().end() == gap.position)
            joined.back() = {joined.back().position, joined.back().length + gap.length, gap.locked};
        else
            joined.push_back(gap);
    }
    gaps = std::move(joined);
}

/// Removes points that lie on a straight line, because they have no effect.
static void dropRedundant(Points &points, std::initializer_list<int64_t> positions) {
    for (const int64_t position : positions) {
        const auto point = std::find_if(points.begin(), points.end(),
                                        [=](const QMVolume &other) { return other.position == position; });
        if (point == points.begin() || point == points.end() || point + 1 == points.end())
            continue;
        const float straight = valueOfCurve({*(point - 1), *(point + 1)}, position, 0);
        if (std::abs(straight - point->volume) < 0.002F)
            points.erase(point);
    }
}

static void addPoint(Points &points, const QMVolume &point) {
    if (points.empty() || points.back().position < point.position)
        points.push_back(point);
}

/// Replaces the points in a range, or scales its own points to the new length. The curve on both sides stays
/// the same.
static Points pointsAround(const QMTrackContent::Envelope &envelope, const QMSoundSelection &range,
                           int64_t newLength, int64_t length, const Points *with) {
    if (!with && newLength == range.length())
        return envelope.points;
    const auto value = [&](int64_t frame) {
        return valueOfCurve(envelope.points, frame, envelope.kind.standard);
    };
    const int64_t end = range.start() + newLength;
    Points points;
    for (const QMVolume &point : envelope.points)
        if (point.position < range.start())
            points.push_back(point);
    if (range.start() > 0)
        addPoint(points, {range.start() - 1, value(range.start() - 1)});
    if (newLength > 0) {
        const auto own = [&](int64_t frame) {
            return with ? valueOfCurve(*with, frame, envelope.kind.standard) : value(range.start() + frame);
        };
        addPoint(points, {range.start(), own(0)});
        if (with)
            for (const QMVolume &point : *with)
                if (point.position > 0 && point.position < newLength)
                    addPoint(points, {range.start() + point.position, point.volume});
        const double stretch = double(newLength) / double(std::max<int64_t>(range.length(), 1));
        if (!with)
            for (const QMVolume &point : envelope.points)
                if (point.position > range.start() && point.position < range.end() - 1)
                    addPoint(points, {range.start() + scaledPosition(point.position - range.start(), stretch),
                                      point.volume});
        addPoint(points,
                 {end - 1, with ? own(newLength - 1) : value(std::max(range.end() - 1, range.start()))});
    }
    if (range.end() < length)
        addPoint(points, {end, value(range.end())});
    for (const QMVolume &point : envelope.points)
        if (point.position >= range.end())
            addPoint(points, {point.position + end - range.end(), point.volume});
    dropRedundant(points, {range.start() - 1, range.start(), end - 1, end});
    return points;
}

void QMTrackContent::replaceFrames(const QMSoundSelection &range, const QMSoundData &by,
                                   const std::vector<Envelope> &with) {
    for (Envelope &envelope : envelopes) {
        const auto own = std::find_if(with.begin(), with.end(), [&](const Envelope &other) {
            return other.kind.type == envelope.kind.type && other.kind.identifier == envelope.kind.identifier;
        });
        envelope.points = pointsAround(envelope, range, by.length(), data.length(),
                                       own == with.end() ? nullptr : &own->points);
    }
    gaps = gapsAround(gaps, range, by.length());
    join(gaps);
    data = data.replaced(range.start(), range.end(), by);
}

/// Adds the gaps between the clips of new sound, which begins at start.
void QMTrackContent::part(int64_t start, const std::vector<QMGap> &parted) {
    for (const QMGap &gap : parted) {
        const int64_t place = start + gap.position;
        data = data.replaced(place, place + gap.length, QMSoundData::silence(data.quality(), gap.length));
        gaps.push_back({place, gap.length, gap.locked});
    }
    std::ranges::stable_sort(gaps, {}, &QMGap::position);
    join(gaps);
}

/// Lets the last count gaps compensate for a change in the length of the sound before a place.
void QMTrackContent::ripple(int64_t count, int64_t growth, int64_t place) {
    for (size_t i = gaps.size() - size_t(count); i < gaps.size() && growth != 0; i++) {
        const QMGap gap = gaps[i];
        if (gap.locked)
            continue;
        const int64_t taken = std::min(growth, gap.length);
        const QMSoundSelection range(std::max(gap.position, place), gap.end()); // what lies before it stays
        swaps.push_back(
            {.range = range.shiftedBy(offset), .newLength = range.length() - taken, .isGap = true});
        resizeGap(gap, gap.length - taken);
        growth -= taken;
    }
}

void QMTrackContent::resizeGap(QMGap gap, int64_t length) {
    const auto place = std::find(gaps.begin(), gaps.end(), gap);
    if (place == gaps.end() || length == gap.length)
        return;
    const auto index = place - gaps.begin();
    if (gap.length == 0)
        open(gap);
    gaps.erase(place);
    replaceFrames({gap.position, gap.end()}, QMSoundData::silence(data.quality(), length), {});
    gap.length = length;
    if (length == 0)
        close(gap);
    gaps.insert(gaps.begin() + index, gap);
}

/// Fades the ends of two clips that touch at a split, unless there is a pause.
void QMTrackContent::fadeEnds(int64_t split, int64_t before, int64_t after) {
    if (endsSilent(data.part(0, split), before))
        return;
    const QMSoundData ends =
        faded(data.part(split - before, split), false).joined(faded(data.part(split, split + after), true));
    data = data.replaced(split - before, split + after, ends);
}

void QMTrackContent::open(QMGap &split) {
    const int64_t before = std::min(fade, split.position - clipStart(split.position - 1));
    const int64_t after = std::min(fade, clipEnd(split.position + 1) - split.position);
    split.whole = bytesOf(data.part(split.position - before, split.position + after));
    split.wholeBefore = before;
    fadeEnds(split.position, before, after);
}

/// Restores the sound before the fades, unless the ends of the clips have changed since. The stored samples
/// may come from a file, so they are checked.
void QMTrackContent::close(QMGap &gap) {
    const QByteArray whole = std::exchange(gap.whole, {});
    const int64_t before = std::exchange(gap.wholeBefore, 0);
    const int64_t frames = whole.size() / data.quality().sample();
    if (frames == 0 || before < 0 || before > std::min(frames, gap.position))
        return;
    const int64_t start = gap.position - before;
    const QMSoundData sound = QMSoundData::store(data.quality(), whole.constData(), frames);
    QMTrackContent faded{sound, {}};
    faded.fadeEnds(before, before, frames - before);
    if (bytesOf(faded.data) == bytesOf(data.part(start, start + frames)))
        data = data.replaced(start, start + frames, sound);
}

/// Removes gaps at both ends, because a track begins and ends with a clip. Returns how many frames were
/// removed at the start.
int64_t QMTrackContent::trimEnds() {
    const QMSoundData nothing(data.quality());
    while (!gaps.empty() && gaps.back().end() >= data.length()) {
        const QMGap last = gaps.back();
        gaps.pop_back();
        replaceFrames({last.position, data.length()}, nothing, {});
    }
    int64_t trimmed = 0;
    while (!gaps.empty() && gaps.front().position == 0) {
        const QMGap first = gaps.front();
        gaps.erase(gaps.begin());
        replaceFrames({0, first.length}, nothing, {});
        trimmed += first.length;
    }
    offset += trimmed;
    return trimmed;
}

QMSoundSelection QMTrackContent::reach(const QMSoundSelection &range) {
    const auto fill = [&](int64_t position, int64_t frames) {
        replaceFrames({position, position}, QMSoundData::silence(data.quality(), frames), {});
        gaps.insert(position == 0 ? gaps.begin() : gaps.end(), {position, frames});
    };
    const int64_t length = data.length();
    if (length == 0) {
        offset += range.start();
        return {0, 0, range.mask()};
    }
    if (range.end() < 0) {
        offset += range.end();
        fill(0, -range.end());
        return {0, 0, range.mask()};
    }
    if (range.start() > length) {
        fill(length, range.start() - length);
        return {range.start(), range.start(), range.mask()};
    }
    return {std::max<int64_t>(range.start(), 0), std::min(range.end(), length), range.mask()};
}

QMSoundSelection QMTrackContent::replace(const QMSoundSelection &place, const QMSoundData &by,
                                         const std::vector<Envelope> &with,
                                         const std::vector<QMGap> &parted) {
    const QMSoundSelection range = reach(place);
    const auto behind = std::count_if(gaps.begin(), gaps.end(), [&](const QMGap &gap) {
        return gap.position >= range.end() || gap.end() > range.end();
    });
    swaps.push_back({range.shiftedBy(offset), by.length(), data.length() == 0});
    replaceFrames(range, by, with);
    part(range.start(), parted);
    const int64_t end = range.start() + by.length();
    ripple(behind, by.length() - range.length(), end);
    const int64_t trimmed = trimEnds();
    settleEnvelopes();
    // The place of a removed clip may lie outside now, and stays, so that the clip can come back to it.
    if (by.length() == 0 && data.length() > 0)
        return {range.start() - trimmed, range.start() - trimmed};
    return {std::clamp<int64_t>(range.start() - trimmed, 0, data.length()),
            std::clamp<int64_t>(end - trimmed, 0, data.length())};
}

void QMTrackContent::split(int64_t position) {
    if (posInGap(position) || position == clipStart(position) || position == clipEnd(position))
        return;
    const auto next = std::ranges::find_if(gaps, [=](const QMGap &gap) { return gap.position > position; });
    gaps.insert(next, {position, 0});
    settleEnvelopes();
}

void QMTrackContent::moveClips(const QMSoundSelection &range, int64_t distance) {
    QMTrackPiece moving = pieceOf(withoutSplits(), range, fade);
    moving.gaps = gapsIn(range);
    for (QMGap gap : gaps)
        if (gap.length == 0 && (gap.position == range.start() || gap.position == range.end()))
            open(gap);
    std::vector<Envelope> curves = envelopes;
    for (Envelope &curve : curves) {
        std::erase_if(curve.points, [&](const QMVolume &point) {
            return point.position < range.start() || point.position >= range.end();
        });
        for (QMVolume &point : curve.points)
            point.position -= range.start();
    }
    const int64_t place = offset + range.start() + distance;
    const std::vector<QMTrackSwap> before = swaps;
    replace(range, QMSoundData::silence(data.quality(), range.length()), {}, {{0, range.length()}});
    const int64_t start = place - offset;
    const bool isInside = 0 <= start && start < data.length();
    const QMSoundSelection room = reach({start, isInside ? start + range.length() : start});
    const std::vector<QMTrackFade> fades = fadesAround(withoutSplits(), room, moving, fade);
    const QMSoundSelection now = replace(room, moving.ownData(), curves, moving.gaps);
    for (const auto &[position, seam] : fades)
        data = data.replaced(now.start() + position, now.start() + position + seam.length(), seam);
    split(now.start());
    split(now.end());
    swaps = before; // so that markers stay in their places
}

void QMTrackContent::removeGap(const QMGap &gap) {
    std::erase(gaps, gap);
    settleEnvelopes();
}

void QMTrackContent::crop(const QMSoundSelection &selection) {
    const QMSoundSelection range = selection.within(data.length());
    for (const QMSoundSelection &other :
         {QMSoundSelection(range.end(), data.length()), QMSoundSelection(0, range.start())}) {
        if (other.isEmpty())
            continue;
        swaps.push_back({other.shiftedBy(offset), 0});
        replaceFrames(other, QMSoundData(data.quality()), {});
    }
    trimEnds();
    settleEnvelopes();
}

int64_t QMTrackContent::removeTime(const QMSoundSelection &range) {
    const QMSoundSelection inside = range.within(data.length());
    swaps.push_back({.range = range.shiftedBy(offset), .newLength = 0, .inAllTracks = true});
    replaceFrames(inside, QMSoundData(data.quality()), {});
    offset -= std::min<int64_t>(range.end(), 0) - std::min<int64_t>(range.start(), 0);
    const int64_t trimmed = trimEnds();
    settleEnvelopes();
    return std::clamp<int64_t>(inside.start() - trimmed, 0, data.length());
}

void QMTrackContent::settleEnvelopes() {
    for (Envelope &envelope : envelopes) {
        Points points;
        for (const QMClip &clip : clips()) {
            if (clip.length() == 0)
                continue;
            const auto value = [&](int64_t frame) {
                return QMVolume{frame, valueOfCurve(envelope.points, frame, envelope.kind.standard)};
            };
            addPoint(points, value(clip.start));
            const auto isBefore = [](const QMVolume &point, int64_t frame) { return point.position < frame; };
            const auto end = envelope.points.end();
            for (auto point = std::lower_bound(envelope.points.begin(), end, clip.start, isBefore);
                 point != end && point->position < clip.end; ++point)
                addPoint(points, *point);
            addPoint(points, value(clip.end - 1));
        }
        envelope.points = std::move(points);
    }
}
