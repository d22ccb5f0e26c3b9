#pragma once

#include "framework/model/QMSoundData.h"
#include "platform/base/Result.h"

#include <memory>

/// The samples of a sound that is being recorded. They go to temporary files of their own, in their order, as
/// they come: what a crash leaves is the recording up to its last second, and nothing else.
class QMRecordedData {
public:
    explicit QMRecordedData(const QMSoundQuality &quality);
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
    struct File;
    const QMSoundQuality _quality;
    const std::unique_ptr<File> _file; ///< that is being written
};
