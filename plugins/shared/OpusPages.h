#pragma once

#include <QString>
#include <cstdint>
#include <vector>

/// What the pages of an Ogg Opus file tell about its sound, in frames at 48 kHz, as Opus counts them.
struct OpusPages {
    /// A place where a damaged file has lost sound.
    struct Hole {
        int64_t position; ///< in what the decoder delivers, which leaves it out
        int64_t frames;
    };
    /// The start of a page, and of a packet.
    struct Place {
        int64_t byte;
        int64_t frame; ///< from the file's first one on, of which the decoder leaves some out
    };

    std::vector<Hole> holes;
    /// Where decoders can begin; the first one is the start of the sound. None, unless the file is one whole
    /// stream that begins at 0, and decoders forget what came before.
    std::vector<Place> places;
    int64_t skipped = 0; ///< frames that the decoder leaves out at the start
    int64_t frames = 0;  ///< that it delivers

    static OpusPages read(const QString &path);
};
