#include "app/window/ClipMove.h"

#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

#include <QCoreApplication>
#include <algorithm>

ClipMove::ClipMove(const QMTrackContent &content, int64_t frame) : _content(content) {
    const std::vector<QMClip> clips = content.clips();
    const auto clip = std::ranges::find_if(clips, [=](const QMClip &each) { return frame < each.end; });
    _first = _last = std::min(size_t(clip - clips.begin()), clips.size() - 1);
    _clip = clips[_first];
    while (!isFirst() && content.gaps[_first - 1].locked)
        _first--;
    while (!isLast() && content.gaps[_last].locked)
        _last++;
}

int64_t ClipMove::possible(int64_t distance) const {
    const int64_t before = isFirst() ? _content.offset : _content.gaps[_first - 1].length;
    if (!isLast())
        distance = std::min(distance, _content.gaps[_last].length);
    return std::max(distance, -before);
}

QMTrackContent ClipMove::moved(int64_t distance) const {
    QMTrackContent content = _content;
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
    return content;
}

void ClipMove::apply(QMTrack &track, int64_t distance) const {
    if (distance == 0)
        return;
    if (isFirst() && isLast())
        return track.changeOffset(_content.offset + distance);
    QMSoundSelection selection = track.sound()->selection();
    track.sound()->startUndoSequence();
    if (isFirst()) {
        track.changeOffset(_content.offset + distance);
    } else {
        const QMGap &gap = _content.gaps[_first - 1];
        track.resizeGap(gap, gap.length + distance);
        if (gap.end() <= selection.start() && (isLast() || selection.end() <= _content.gaps[_last].position))
            selection = selection.shiftedBy(distance);
    }
    if (!isLast()) {
        const QMGap gap = track.gaps()[_last];
        track.resizeGap(gap, gap.length - distance);
    }
    track.sound()->setSelection(selection);
    track.sound()->stopUndoSequence(QCoreApplication::translate("ClipMove", "Move Clip"));
}

QMSoundSelection roomForClip(const QMTrackContent &content, int64_t place, int64_t length) {
    for (const QMGap &gap : content.gaps)
        if (gap.position <= place && place < gap.end())
            return {place, std::min(place + length, gap.end())};
    return {place, place};
}
