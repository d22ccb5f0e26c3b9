#pragma once

#include "framework/model/QMTrackContent.h"
#include "platform/events/Notifications.h"

#include <QObject>
#include <memory>
#include <optional>
#include <vector>

class QMTrack;

/// The peaks and clips of all tracks of a document, from beginning to end, for the overview and the scrubber.
/// They are collected in the background. Use it on the main thread.
class WholeSound : public QObject {
    Q_OBJECT
public:
    using Tracks = std::vector<std::shared_ptr<QMTrack>>;

    explicit WholeSound(QObject *parent = nullptr);

    const Tracks &tracks() const { return _tracks; }
    void setTracks(const Tracks &tracks);
    int64_t length() const; ///< the length of the timeline that the tracks cover

    /// Collects the peaks for this many columns, starting at frame 0.
    void collect(double framesAColumn, int64_t columns);
    bool isCollecting() const { return _isCollecting; }

    /// The latest known clips and peaks of a track.
    struct Lane {
        std::vector<QMClip> clips; ///< on the timeline
        double step;               ///< frames per column
        std::vector<QMPeak> peaks; ///< the peaks of all channels together, from frame 0 on
    };
    const std::vector<Lane> &lanes() const { return _lanes; }

Q_SIGNALS:
    /// Emitted when the tracks, their content or their positions have changed, so that collect() should be
    /// called.
    void changed();
    void collected();

private:
    struct Wanted {
        double step = 1;
        int64_t columns = 0;
    };
    void noticed(const platform::Notice &notice);
    void start();
    /// Takes over peaks. Incomplete ones are shown while samples are still being read.
    void finish(const std::vector<Lane> &lanes, bool complete);

    Tracks _tracks;
    std::vector<Lane> _lanes;
    std::optional<Wanted> _wanted; ///< a request on which no job works yet
    Wanted _latest;
    bool _isCollecting = false;
};
