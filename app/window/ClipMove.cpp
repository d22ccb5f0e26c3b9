#include "app/window/ClipMove.h"

#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

#include <QCoreApplication>
#include <algorithm>
#include <limits>

ClipMove::ClipMove(const QMTrackContent &content, int64_t frame) : _content(content) {
    const std::vector<QMClip> clips = content.clips();
    const auto clip = std::ranges::find_if(clips, [=](const QMClip &each) { return frame < each.end; });
    _first = _last = std::min(size_t(clip - clips.begin()), clips.size() - 1);
    _clip = clips[_first];
    while (!isFirst() && content.gaps[_first - 1].locked)
        _first--;
    while (!isLast() && content.gaps[_last].locked)
        _last++;
    _range = {clips[_first].start, clips[_last].end};
}

std::vector<ClipMove::Way> ClipMove::ways() const {
    constexpr int64_t Endless = std::numeric_limits<int64_t>::max() / 2;
    std::vector<Way> ways;
    const auto add = [&](int64_t silenceStart, int64_t silenceEnd) {
        if (silenceEnd - silenceStart >= _range.length())
            ways.push_back({silenceStart - _range.start(), silenceEnd - _range.end()});
    };
    const std::vector<QMClip> clips = _content.clips();
    add(isFirst() ? -_content.offset : clips[_first - 1].end, isLast() ? Endless : clips[_last + 1].start);
    for (size_t i = 0; i < _content.gaps.size(); i++)
        if (const QMGap &gap = _content.gaps[i]; !gap.locked && (i + 1 < _first || i > _last))
            add(gap.position, gap.end());
    if (!isFirst())
        add(-_content.offset, 0);
    if (!isLast())
        add(_content.data.length(), Endless);
    return ways;
}

int64_t ClipMove::possible(int64_t distance) const {
    const std::vector<Way> ways = this->ways();
    const auto nearest = [=](const Way &way) { return std::clamp(distance, way.shortest, way.longest); };
    return nearest(*std::ranges::min_element(
        ways, {}, [&](const Way &way) { return std::abs(nearest(way) - distance); }));
}

QMTrackContent ClipMove::moved(int64_t distance) const {
    QMTrackContent content = _content;
    const int64_t before = isFirst() ? _content.offset : _content.gaps[_first - 1].length;
    if (distance < -before || (!isLast() && distance > _content.gaps[_last].length)) {
        content.moveClips(_range, distance);
        return content;
    }
    const auto grow = [&](size_t index, int64_t frames) {
        const QMGap gap = content.gaps[index];
        content.resizeGap(gap, gap.length + frames);
    };
    if (isFirst())
        content.offset += distance;
    else
        grow(_first - 1, distance);
    if (!isLast())
        grow(_last, -distance);
    content.settleEnvelopes();
    return content;
}

void ClipMove::apply(QMTrack &track, int64_t distance) const {
    if (distance == 0)
        return;
    if (isFirst() && isLast())
        return track.changeOffset(_content.offset + distance);
    const QMTrackContent content = moved(distance);
    const QMSoundSelection selection = track.sound()->selection();
    const bool movesAlong = _range.start() <= selection.start() && selection.end() <= _range.end();
    const int64_t way = (movesAlong ? distance : 0) + _content.offset - content.offset;
    track.setContent(content, selection.shiftedBy(way).within(content.data.length()),
                     QCoreApplication::translate("ClipMove", "Move Clip"));
}

QMSoundSelection roomForClip(const QMTrackContent &content, int64_t place, int64_t length) {
    for (const QMGap &gap : content.gaps)
        if (gap.position <= place && place < gap.end())
            return {place, std::min(place + length, gap.end())};
    return {place, place};
}
