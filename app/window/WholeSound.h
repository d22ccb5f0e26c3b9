#pragma once

#include "framework/model/QMTrackContent.h"
#include "platform/events/Notifications.h"

#include <QObject>
#include <memory>
#include <optional>
#include <vector>

class QMTrack;

/// All tracks of a document from the beginning to the end, as the overview and the scrubber show them. What
/// they look like is found out in the background. The main thread's.
class WholeSound : public QObject {
    Q_OBJECT
public:
    using Tracks = std::vector<std::shared_ptr<QMTrack>>;

    explicit WholeSound(QObject *parent = nullptr);

    const Tracks &tracks() const { return _tracks; }
    void setTracks(const Tracks &tracks);
    int64_t length() const; ///< of the timeline that they take

    /// Finds out what that many columns show, beginning at frame 0.
    void collect(double framesAColumn, int64_t columns);
    bool isCollecting() const { return _isCollecting; }

    /// What was last found out of a track.
    struct Lane {
        std::vector<QMClip> clips; ///< on the timeline
        double step;               ///< frames a column
        std::vector<QMPeak> peaks; ///< of all channels together, from frame 0 on
    };
    const std::vector<Lane> &lanes() const { return _lanes; }

Q_SIGNALS:
    /// The tracks, or what lies on them, or where: now is the time to collect.
    void changed();
    void collected();

private:
    struct Wanted {
        double step = 1;
        int64_t columns = 0;
    };
    void noticed(const platform::Notice &notice);
    void start();
    /// What isn't complete follows while the samples are looked at.
    void finish(const std::vector<Lane> &lanes, bool complete);

    Tracks _tracks;
    std::vector<Lane> _lanes;
    std::optional<Wanted> _wanted; ///< that nobody works on yet
    Wanted _latest;
    bool _isCollecting = false;
};
