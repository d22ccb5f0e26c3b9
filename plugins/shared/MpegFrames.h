#pragma once

#include "platform/base/Result.h"

#include <QByteArray>
#include <memory>
#include <optional>
#include <vector>

class CFile;
class CTempFile;
class QMProcessing;

// MP3 and plain AAC files: nothing but frames, which have no numbers.

inline constexpr int64_t TrailingTagBytes = 128; ///< of an ID3v1 tag
/// Of the ID3v2 tag at the start of these bytes, as it says itself. 0: there is none.
int64_t bytesOfLeadingTag(QByteArrayView bytes);

/// One frame of MPEG audio, as its header describes it.
struct MpegFrame {
    static constexpr int Aac = 4; ///< as a layer, beside 1 to 3

    int version = 0; ///< 1, 2 or 4, or 3 for what is called 2.5
    int layer = 0;
    int rate = 0;
    int channels = 0;
    int samples = 0; ///< of each channel
    int64_t bytes = 0;
    int sideInfo = 0; ///< the bytes of layer 3 in which each frame describes its sound, behind the header

    /// Nothing: there is none at the start of the bytes, or only a part of its header.
    static std::optional<MpegFrame> at(QByteArrayView bytes);
    /// Several in a row that go together: what happens to look like a header is followed by none.
    static bool begins(QByteArrayView bytes, int count);
    /// The same of layers 1 to 3.
    static bool beginsMp3(QByteArrayView bytes, int count);

    bool goesWith(const MpegFrame &next) const {
        return version == next.version && layer == next.layer && rate == next.rate;
    }
};

/// What an MP3 file tells about itself in a first frame without sound.
struct MpegInfo {
    int64_t frames = 0;            ///< those that follow. 0: it doesn't say
    std::optional<int> vbrQuality; ///< lame's -V, if it wrote the file with a variable bit rate

    static std::optional<MpegInfo> in(QByteArrayView firstFrame);
};

/// The frames of a file, and where some are missing.
struct MpegFrames {
    struct Gap {
        int64_t start, end; ///< bytes that are no frames, in the middle of the sound
        int64_t frames;     ///< that are missing there
    };
    int64_t start = 0, end = 0; ///< of the part of the file
    std::vector<Gap> gaps;
    double seconds = 0;      ///< with what is missing
    bool haveOneRate = true; ///< all are as long as the first

    /// Looks through a part. Tags in the middle, as in files that were put together, are no damage.
    static MpegFrames find(CFile &file, int64_t start, int64_t end);

    /// That part with silence in its gaps, so that what is behind them stays in its place. Null: there are no
    /// gaps. Throws a QMStorageError where there is no room.
    platform::Result<std::unique_ptr<CTempFile>> mendedCopy(CFile &file, QMProcessing &task) const;
};
