#pragma once

#include "framework/inputs/QMRecorderSource.h"
#include "framework/model/QMMarker.h"
#include "framework/model/QMRecordedData.h"

#include <deque>
#include <mutex>

class QMTrack;

/// One recording, from its first frame on. It is on the disk as it grows, and whoever holds it has it: what
/// happens to the recorder, to its input and to windows changes nothing in it.
class Take {
public:
    /// Its tracks are those of the configuration, whatever channels the quality has.
    Take(const QMSoundQuality &quality, int configuration);

    /// Adds frames of all channels, which are floats. The recorder's thread alone does this, and may wait for
    /// the disk. After a failure nothing more can be added.
    platform::Result<> append(const platform::AudioBuffers &channels, int64_t frames);
    /// Nothing more will come. Any thread, as all that follows.
    void finish() { _isFinished = true; }
    /// It goes on after a pause. The recorder's thread.
    void noteJoint();

    bool isFinished() const { return _isFinished; }
    const QMSoundQuality &quality() const { return _sounds.front().quality(); } ///< of the first track
    int64_t length() const { return _silence + _length; }
    /// What there is by now of a track, the first being the one in front.
    QMSoundData data(size_t track = 0) const;
    /// The frames with which it went on after each pause.
    std::vector<int64_t> joints() const;
    /// All as tracks for a document or a file, each where it is heard.
    std::vector<std::shared_ptr<QMTrack>> tracks() const;

    /// Puts silence before the first frame of a finished one, in place of what could not be heard yet. The
    /// main thread's.
    void beginWithSilence(int64_t frames);

    std::vector<QMMarker> markers; ///< the main thread's; they count from the take's first frame

private:
    const int _configuration;
    std::deque<QMRecordedData> _sounds; ///< of each track
    std::vector<std::byte> _samples;    ///< of what is being added
    std::atomic<int64_t> _length = 0;   ///< of them
    int64_t _silence = 0;               ///< frames before that
    std::atomic<bool> _isFinished = false;
    mutable std::mutex _mutex; ///< guards the joints
    std::vector<int64_t> _joints;
};
