#include "app/window/WholeSound.h"

#include "app/display/WaveColumns.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/Timeline.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "platform/events/Threads.h"

#include <QPointer>
#include <algorithm>

using platform::Notice;
using platform::Notifications;

WholeSound::WholeSound(QObject *parent) : QObject(parent) {
    for (const char *name : {QMSound::Changed, QMTrack::OffsetChanged})
        Notifications::observe(this, name, nullptr, &WholeSound::noticed);
    QMUndoableMutableDictionary::observe(this, "QMGapsList", nullptr, &WholeSound::noticed);
}

void WholeSound::setTracks(const Tracks &tracks) {
    _tracks = tracks;
    Q_EMIT changed();
}

void WholeSound::noticed(const Notice &notice) {
    const auto concerns = [&object = notice.object](const std::shared_ptr<QMTrack> &track) {
        return object == track || object == track->sound() || object == track->metadata();
    };
    if (std::ranges::any_of(_tracks, concerns))
        Q_EMIT changed();
}

int64_t WholeSound::length() const { return timelineLength(_tracks); }

void WholeSound::collect(double framesAColumn, int64_t columns) {
    _wanted = {framesAColumn, columns};
    if (!_isCollecting)
        start();
}

/// Starts a job for the latest request. Only one job runs at a time, and a request that comes meanwhile is
/// handled after it, with the tracks as they are then.
void WholeSound::start() {
    std::vector<std::pair<QMTrackContent, Lane>> tracks;
    for (const auto &track : _tracks)
        tracks.emplace_back(track->content(), Lane{.step = _wanted->step});
    _isCollecting = true;
    platform::async([self = QPointer(this), tracks, columns = _wanted->columns] {
        std::vector<Lane> lanes;
        bool complete = true;
        for (auto [content, lane] : tracks) {
            const WaveColumns wave =
                WaveColumns::collect(content.data, content.offset, lane.step, 0, columns).merged();
            lane.peaks = wave.peaks;
            complete = complete && wave.complete;
            for (const QMClip &clip : content.clips())
                lane.clips.push_back(
                    {clip.start + content.offset, clip.end + content.offset, clip.gapLength});
            lanes.push_back(lane);
        }
        platform::inMainAsync([self, lanes, complete] {
            if (self)
                self->finish(lanes, complete);
        });
    });
    _latest = *_wanted;
    _wanted.reset();
}

void WholeSound::finish(const std::vector<Lane> &lanes, bool complete) {
    _lanes = lanes;
    _isCollecting = false;
    if (_wanted)
        start();
    else if (!complete)
        platform::inMainAfter(0.2, [self = QPointer(this)] {
            if (self && !self->_isCollecting)
                self->collect(self->_latest.step, self->_latest.columns);
        });
    Q_EMIT collected();
}

#include "moc_WholeSound.cpp"
