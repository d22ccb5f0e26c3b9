#pragma once

#include "framework/model/QMSoundData.h"
#include "platform/base/Result.h"

#include <memory>
#include <mutex>
#include <vector>

class RecordedFile;
class RecordingFiles;

/// The samples of a sound that is being recorded. They are written to separate temporary files in their
/// order, as they arrive, so a crash loses at most the last second. The next start joins them to one file,
/// and tells the user.
class QMRecordedData {
public:
    /// The largest size of a file in bytes, because some disks and programs support no larger ones.
    static constexpr int64_t LargestFile = 512 << 20;

    /// The tracks of a recording whose frames contain several of them side by side.
    struct Tracks {
        uint32_t speakers;                      ///< of all channels, as the mask of a WAV file
        std::vector<std::vector<int>> channels; ///< the channels of each track
    };

    explicit QMRecordedData(const QMSoundQuality &quality, int64_t largestFile = LargestFile,
                            const Tracks &tracks = {});
    /// The files are deleted with the last data that refers to them.
    ~QMRecordedData();

    const QMSoundQuality &quality() const { return _quality; }

    /// Adds interleaved frames. Only the recorder's thread may call this, and it may have to wait for the
    /// disk. Fails if the frames can't be stored; earlier ones are kept, and a later call may succeed.
    platform::Result<> append(const void *frames, int64_t count);

    int64_t length() const; ///< in frames; thread-safe, like all functions below

    /// Returns all samples recorded so far, as a value that can be drawn, saved and played like any other
    /// while the recording continues. At the end, it is the finished sound. Nothing is copied.
    QMSoundData data() const { return dataOf(0); }
    QMSoundData track(size_t track) const { return dataOf(_parts.size() > 1 ? track + 1 : 0); }

    /// Sets an ID3 tag to be stored with the samples in case of a crash. It replaces the previous one.
    void setTag(const QByteArray &tag);

    /// Returns the files with the samples, which exist as long as data refers to them.
    std::weak_ptr<RecordingFiles> files() const;

private:
    /// The data of all channels, or of one track.
    struct Part {
        QMSoundQuality quality;
        std::vector<int> channels; ///< empty for all channels
        /// The fragments before the last stretch.
        std::vector<std::shared_ptr<const QMDataFragment>> fragments = {};
        QMSummary summary = {}; ///< of the last stretch
    };
    /// The last part of the recording. It is kept short, because its summaries are copied often.
    struct Stretch {
        std::shared_ptr<RecordedFile> file;
        int64_t start = 0; ///< in bytes, from the beginning of the file
        int64_t frames = 0;
    };
    std::shared_ptr<const QMDataFragment> lastFragment(const Part &part) const;
    QMSoundData dataOf(size_t part) const;

    const QMSoundQuality _quality;
    const int64_t _largestFile;
    const uint32_t _speakers;

    /// Guards the following members; only the recorder's thread changes them, except for _tag.
    mutable std::mutex _mutex;
    QByteArray _tag;                        ///< may be changed by any thread
    std::shared_ptr<RecordingFiles> _files; ///< null before the first frames
    std::vector<Part> _parts;               ///< all channels, followed by the tracks if there are several
    Stretch _last;
    int64_t _length = 0;
};
