#pragma once

#include "platform/base/Result.h"
#include "plugins/shared/MpegFrame.h"
#include "plugins/shared/MpegInfo.h"

#include <memory>
#include <vector>

class CFile;
class CTempFile;
class QMProcessing;

// MP3 and plain AAC files consist of frames without numbers.

inline constexpr int64_t TrailingTagBytes = 128; ///< the size of an ID3v1 tag
/// Returns the size of the ID3v2 tag at the beginning, as stated in the tag, or 0 if there is none.
int64_t bytesOfLeadingTag(QByteArrayView bytes);
/// Returns the ID3v1 tag at the end of the file, behind the leading tag, or an empty array if there is none.
QByteArray trailingTag(CFile &file, int64_t leading);

/// The frames of a file, and the gaps between them.
struct MpegFrames {
    struct Gap {
        int64_t start, end; ///< the bytes in the middle of the sound that aren't frames
        int64_t frames;     ///< the number of missing frames, 0 where other data was inserted
    };
    int64_t start = 0, end = 0; ///< the part of the file with frames
    std::vector<Gap> gaps;
    std::optional<MpegInfo> info; ///< from the frame before the first one with sound
    int64_t count = 0;
    std::vector<int64_t> places; ///< of all frames, if they have the same format and no gaps
    double seconds = 0;          ///< including the missing frames
    double bitRate = 0;          ///< of the sound alone, in kbit/s
    /// The bit rate of parts that aren't silent: the mean, weighted by the size of each frame.
    double busyRate = 0;
    bool haveOneRate = true; ///< all frames have the same size as the first
    bool isCutOff = false;   ///< more is missing than in the gaps, most often the end

    /// Finds the frames in a part of a file. Tags between them, as in files that were joined, don't count as
    /// damage.
    static MpegFrames find(CFile &file, int64_t start, int64_t end);

    /// Fails with a text for the user if no frames begin soon: any file may have the ending of a sound.
    static platform::Result<> checkSound(CFile &file, int64_t start);

    /// Returns a copy of the part with silence in its gaps, so that the sound behind them keeps its position,
    /// or null if there are no gaps. Throws a QMStorageError if there is no space.
    platform::Result<std::unique_ptr<CTempFile>> mendedCopy(CFile &file, QMProcessing &task) const;
};
