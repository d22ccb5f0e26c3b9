#pragma once

#include "framework/model/QMSoundData.h"
#include "platform/base/Result.h"

#include <memory>
#include <mutex>
#include <vector>

class RecordedFile;

/// The samples of a sound that is being recorded. They go to temporary files of their own, in their order, as
/// they come: what a crash leaves is the recording up to its last second, and nothing else. The next start
/// makes one file of them, and tells the user.
class QMRecordedData {
public:
    static constexpr int64_t LargestFile = 512 << 20; ///< bytes, as some disks and programs bear no more

    explicit QMRecordedData(const QMSoundQuality &quality, int64_t largestFile = LargestFile);
    /// The files go with the last data that refers to them.
    ~QMRecordedData();

    const QMSoundQuality &quality() const { return _quality; }

    /// Adds interleaved frames. The recorder's thread alone does this, and may wait for the disk. Fails when
    /// they can't be stored; what came before stays, and a later call may succeed.
    platform::Result<> append(const void *frames, int64_t count);

    int64_t length() const; ///< frames; any thread, as data()

    /// All that there is by now, as a value: it is drawn, saved and played like any other while the recording
    /// goes on, and is the finished sound in the end. Nothing is copied.
    QMSoundData data() const;

private:
    /// The end of the recording, whose summary grows. So that it is quickly copied, it is never long.
    struct Stretch {
        std::shared_ptr<RecordedFile> file;
        int64_t start = 0; ///< bytes, in the file
        int64_t frames = 0;
        QMSummary summary = {};

        std::shared_ptr<const QMDataFragment> fragment() const;
    };

    const QMSoundQuality _quality;
    const int64_t _largestFile;
    QString _name; ///< of the recording, given with its first frames

    mutable std::mutex _mutex; ///< guards what follows; only the recorder's thread changes it
    std::vector<std::shared_ptr<const QMDataFragment>> _fragments; ///< what lies before the last stretch
    Stretch _last;
    int64_t _length = 0;
};
