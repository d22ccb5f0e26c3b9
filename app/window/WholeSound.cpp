#include "app/window/WholeSound.h"

#include "app/display/WaveColumns.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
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

int64_t WholeSound::length() const {
    int64_t length = 0;
    for (const auto &track : _tracks)
        length = std::max(length, track->offset() + track->sound()->length());
    return length;
}

void WholeSound::collect(double framesAColumn, int64_t columns) {
    _wanted = {framesAColumn, columns};
    if (!_isCollecting)
        start();
}

/// All channels together.
static std::vector<QMPeak> peaksOf(const QMSoundData &data, int64_t offset, double step, int64_t count) {
    const WaveColumns columns = WaveColumns::collect(data, offset, step, 0, count);
    std::vector<QMPeak> peaks(static_cast<size_t>(count));
    for (size_t index = 0; index < columns.peaks.size(); ++index)
        peaks[index / size_t(columns.lanes)].add(columns.peaks[index]);
    return peaks;
}

/// One job at a time: what is wanted meanwhile follows it, as it is then.
void WholeSound::start() {
    std::vector<std::pair<QMTrackContent, Lane>> tracks;
    for (const auto &track : _tracks)
        tracks.emplace_back(track->content(), Lane{.step = _wanted->step});
    _isCollecting = true;
    platform::async([self = QPointer(this), tracks, columns = _wanted->columns] {
        std::vector<Lane> lanes;
        for (auto [content, lane] : tracks) {
            lane.peaks = peaksOf(content.data, content.offset, lane.step, columns);
            for (const QMClip &clip : content.clips())
                lane.clips.push_back(
                    {clip.start + content.offset, clip.end + content.offset, clip.gapLength});
            lanes.push_back(lane);
        }
        platform::inMainAsync([self, lanes] {
            if (self)
                self->finish(lanes);
        });
    });
    _wanted.reset();
}

void WholeSound::finish(const std::vector<Lane> &lanes) {
    _lanes = lanes;
    _isCollecting = false;
    if (_wanted)
        start();
    Q_EMIT collected();
}

#include "moc_WholeSound.cpp"
