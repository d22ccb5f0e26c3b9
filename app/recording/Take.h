#pragma once

#include "framework/formats/Speakers.h"
#include "framework/inputs/QMRecorderSource.h"
#include "framework/model/QMMarkerList.h"
#include "framework/model/QMRecordedData.h"

#include <mutex>

class QMTrack;

/// One recording, from its first frame on. It is stored on the disk while it grows. It stays complete as long
/// as somebody holds it, whatever happens to the recorder, its input or any window.
class Take {
public:
    /// Creates an empty take. The configuration determines its tracks, not the channels of the quality.
    Take(const QMSoundQuality &quality, int configuration);

    /// Adds frames of all channels, as floats. Called only by the recorder's thread, which may have to wait
    /// for the disk. After an error, no more frames can be added.
    platform::Result<> append(const platform::AudioBuffers &channels, int64_t frames);
    /// Marks the take as complete. Can be called on any thread, like the functions below.
    void finish() { _isFinished = true; }
    /// Notes that the take continues after a pause. Called by the recorder's thread.
    void noteJoint();

    bool isFinished() const { return _isFinished; }
    QMSoundQuality quality() const; ///< of the first track
    int64_t length() const { return _silence + _sound.length(); }
    /// Returns the current data of a track. Track 0 is the one at the front.
    QMSoundData data(size_t track = 0) const { return withSilence(_sound.track(track)); }
    /// Returns the first frame after each pause.
    std::vector<int64_t> joints() const;
    /// Returns all tracks for a document or a file, each with its location.
    std::vector<std::shared_ptr<QMTrack>> tracks() const;
    /// Returns the same as channels side by side, for files with a place for each speaker. speakers() is
    /// their mask.
    QMSoundData allChannels() const { return withSilence(_sound.data()); }
    uint32_t speakers() const { return _speakers; } ///< 0 if there is only one track

    /// Puts silence before the first frame of a finished take, for the time in which nothing could be heard
    /// yet. This function and the markers, whose positions count from the take's first frame, belong to the
    /// main thread.
    void beginWithSilence(int64_t frames);

    /// Returns the take's files. They exist as long as a track refers to them, and have to know when the take
    /// has been saved.
    std::weak_ptr<RecordingFiles> files() const { return _sound.files(); }

    /// Sets the name that the recording gets if it is recovered after a crash. Call it on the main thread.
    void setTitle(const QString &title);
    /// Returns the title from the tag of a recovered recording.
    static QString titleOfTag(const QByteArray &tag);

    const QMMarkerList::Markers &markers() const { return _markers; }
    void addMarker(const QMMarker &marker) { replaceMarker({}, marker); }
    void replaceMarker(const std::optional<QMMarker> &old, const std::optional<QMMarker> &by);

private:
    QMSoundData withSilence(const QMSoundData &data) const;
    void storeTag();

    const uint32_t _speakers;
    const std::vector<TrackChannels> _layout; ///< of the tracks' channels within a frame
    QMRecordedData _sound;
    std::vector<std::byte> _samples; ///< the samples that are being added
    int64_t _silence = 0;            ///< the number of silent frames before the sound
    std::atomic<bool> _isFinished = false;
    mutable std::mutex _mutex; ///< guards the joints
    std::vector<int64_t> _joints;
    QMMarkerList::Markers _markers;
    QString _title;
};
