#pragma once

#include "framework/formats/Speakers.h"
#include "framework/inputs/QMRecorderSource.h"
#include "framework/model/QMMarkerList.h"
#include "framework/model/QMRecordedData.h"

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
    QMSoundQuality quality() const; ///< of the first track
    int64_t length() const { return _silence + _sound.length(); }
    /// What there is by now of a track, the first being the one in front.
    QMSoundData data(size_t track = 0) const { return withSilence(_sound.track(track)); }
    /// The frames with which it went on after each pause.
    std::vector<int64_t> joints() const;
    /// All as tracks for a document or a file, each where it is heard.
    std::vector<std::shared_ptr<QMTrack>> tracks() const;
    /// The same side by side, as files have them with a place for each speaker: by this mask.
    QMSoundData allChannels() const { return withSilence(_sound.data()); }
    uint32_t speakers() const { return _speakers; } ///< 0: there is only one track

    /// Puts silence before the first frame of a finished one, in place of what could not be heard yet. The
    /// main thread's, as the markers, which count from the take's first frame.
    void beginWithSilence(int64_t frames);

    /// Its files, for as long as a track refers to them. They have to be told when the take is saved.
    std::weak_ptr<RecordingFiles> files() const { return _sound.files(); }

    /// A crash leaves the recording under this name. The main thread's, too.
    void setTitle(const QString &title);
    static QString titleOfTag(const QByteArray &tag); ///< which such a crash has left

    const QMMarkerList::Markers &markers() const { return _markers; }
    void addMarker(const QMMarker &marker) { replaceMarker({}, marker); }
    void replaceMarker(const std::optional<QMMarker> &old, const std::optional<QMMarker> &by);

private:
    QMSoundData withSilence(const QMSoundData &data) const;
    void storeTag();

    const uint32_t _speakers;
    const std::vector<TrackChannels> _layout; ///< of the tracks in a frame
    QMRecordedData _sound;
    std::vector<std::byte> _samples; ///< of what is being added
    int64_t _silence = 0;            ///< frames before the sound
    std::atomic<bool> _isFinished = false;
    mutable std::mutex _mutex; ///< guards the joints
    std::vector<int64_t> _joints;
    QMMarkerList::Markers _markers;
    QString _title;
};
