#pragma once

#include "platform/base/Result.h"
#include "plugins/shared/OggPages.h"

#include <QString>
#include <cstdint>
#include <memory>
#include <vector>

class CTempFile;

/// The information that the pages of an Ogg Opus file contain about its sound, in frames at 48 kHz, which
/// Opus always uses.
struct OpusPages {
    /// A place where sound is missing in a damaged file.
    struct Hole {
        int64_t position; ///< in the decoder's output, which doesn't contain the missing frames
        int64_t frames;
    };
    /// The beginning of a page and a packet.
    struct Place {
        int64_t byte;
        int64_t frame; ///< counted from the file's first frame, including those that the decoder skips
    };

    std::vector<Hole> holes;
    /// The places where a decoder can begin; the first one is the beginning of the sound. It is empty unless
    /// the file has a single undamaged stream that begins at 0, and whose decoding doesn't depend on earlier
    /// packets for long.
    std::vector<Place> places;
    int64_t skipped = 0;     ///< the number of frames that the decoder skips at the beginning
    int64_t frames = 0;      ///< the number of frames that the decoder delivers
    OggShift shift;          ///< for files that were cut
    double bitRate = 0;      ///< in kbit/s: what the encoder was probably asked for
    bool hasOneRate = false; ///< true if all packets have the same size
    bool isDamaged = false;  ///< a page is damaged or incomplete

    static OpusPages read(const QString &path);
    /// Returns a copy of the file whose positions begin at 0, since the decoder refuses others, and without
    /// damaged pages, which may hide others from it. Returns null if the file is like that anyway. Throws a
    /// QMStorageError if there is no space.
    platform::Result<std::unique_ptr<CTempFile>> mendedCopy(const QString &path) const;
};
