#pragma once

#include "platform/base/Result.h"
#include "plugins/shared/MpegFrame.h"
#include "plugins/shared/MpegInfo.h"

#include <memory>
#include <vector>

class CFile;
class CTempFile;
class QMProcessing;

// MP3 and plain AAC files: nothing but frames, which have no numbers.

inline constexpr int64_t TrailingTagBytes = 128; ///< of an ID3v1 tag
/// Of the ID3v2 tag at the start of these bytes, as it says itself. 0: there is none.
int64_t bytesOfLeadingTag(QByteArrayView bytes);

/// The frames of a file, and where some are missing.
struct MpegFrames {
    struct Gap {
        int64_t start, end; ///< bytes that are no frames, in the middle of the sound
        int64_t frames;     ///< that are missing there
    };
    int64_t start = 0, end = 0; ///< of the part of the file
    std::vector<Gap> gaps;
    std::optional<MpegInfo> info; ///< from before the first
    int64_t count = 0;
    std::vector<int64_t> places; ///< of all frames, if they have one form and nothing lies between them
    double seconds = 0;          ///< with what is missing
    double bitRate = 0;          ///< of the sound alone, in kbit/s
    double busyRate = 0; ///< likewise, where it isn't silent: the more bits a frame has, the more it counts
    bool haveOneRate = true; ///< all are as long as the first

    /// Looks through a part. Tags in the middle, as in files that were put together, are no damage.
    static MpegFrames find(CFile &file, int64_t start, int64_t end);

    /// Fails with a text for the user where none begin soon: any file may have the name of a sound.
    static platform::Result<> checkSound(CFile &file, int64_t start);

    /// That part with silence in its gaps, so that what is behind them stays in its place. Null: there are no
    /// gaps. Throws a QMStorageError where there is no room.
    platform::Result<std::unique_ptr<CTempFile>> mendedCopy(CFile &file, QMProcessing &task) const;
};
