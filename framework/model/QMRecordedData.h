#pragma once

#include "framework/model/QMSoundData.h"
#include "platform/base/Result.h"

#include <memory>
#include <mutex>
#include <vector>

class RecordedFile;
class RecordingFiles;

/// The samples of a sound that is being recorded. They go to temporary files of their own, in their order, as
/// they come: what a crash leaves is the recording up to its last second, and nothing else. The next start
/// makes one file of them, and tells the user.
class QMRecordedData {
public:
    static constexpr int64_t LargestFile = 512 << 20; ///< bytes, as some disks and programs bear no more

    /// Where several tracks lie side by side in each frame.
    struct Tracks {
        uint32_t speakers;                      ///< of all channels, as the mask of a WAV file
        std::vector<std::vector<int>> channels; ///< of each track
    };

    explicit QMRecordedData(const QMSoundQuality &quality, int64_t largestFile = LargestFile,
                            const Tracks &tracks = {});
    /// The files go with the last data that refers to them.
    ~QMRecordedData();

    const QMSoundQuality &quality() const { return _quality; }

    /// Adds interleaved frames. The recorder's thread alone does this, and may wait for the disk. Fails when
    /// they can't be stored; what came before stays, and a later call may succeed.
    platform::Result<> append(const void *frames, int64_t count);

    int64_t length() const; ///< frames; any thread, as all that follows

    /// All that there is by now, as a value: it is drawn, saved and played like any other while the recording
    /// goes on, and is the finished sound in the end. Nothing is copied.
    QMSoundData data() const { return dataOf(0); }
    QMSoundData track(size_t track) const { return dataOf(_parts.size() > 1 ? track + 1 : 0); }

    /// An ID3 tag that a crash leaves with the samples, in place of the one before.
    void setTag(const QByteArray &tag);

    /// Where the samples lie, for as long as data refers to them.
    std::weak_ptr<RecordingFiles> files() const;

private:
    /// All channels, or those of a track.
    struct Part {
        QMSoundQuality quality;
        std::vector<int> channels;                                         ///< empty: all
        std::vector<std::shared_ptr<const QMDataFragment>> fragments = {}; ///< before the last stretch
        QMSummary summary = {};                                            ///< of that, which grows
    };
    /// The end of the recording. So that its summaries are quickly copied, it is never long.
    struct Stretch {
        std::shared_ptr<RecordedFile> file;
        int64_t start = 0; ///< bytes, in the file
        int64_t frames = 0;
    };
    std::shared_ptr<const QMDataFragment> lastFragment(const Part &part) const;
    QMSoundData dataOf(size_t part) const;

    const QMSoundQuality _quality;
    const int64_t _largestFile;
    const uint32_t _speakers;

    mutable std::mutex _mutex; ///< guards what follows, which only the recorder's thread changes,
    QByteArray _tag;           ///< but for this
    std::shared_ptr<RecordingFiles> _files; ///< null: no frames came yet
    std::vector<Part> _parts;               ///< all channels, then the tracks where there are several
    Stretch _last;
    int64_t _length = 0;
};
