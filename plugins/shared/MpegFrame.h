#pragma once

#include <QByteArrayView>
#include <optional>

/// A frame of MPEG audio, as described by its header.
struct MpegFrame {
    static constexpr int Aac = 4; ///< the value of layer for AAC; the others are 1 to 3
    static constexpr int HeaderBytes = 4, AacHeaderBytes = 7;
    static constexpr char NoChecksum = 1, Padding = 2; ///< bits in the second and the third byte

    int version = 0; ///< 1, 2 or 4; 3 stands for version 2.5
    int layer = 0;
    int rate = 0;
    int channels = 0;
    int samples = 0; ///< for each channel
    int64_t bytes = 0;
    int sideInfo = 0; ///< the size of the data behind the header of layer 3 that describes the sound

    /// Returns no value if the bytes don't begin with a complete header.
    static std::optional<MpegFrame> at(QByteArrayView bytes);
    /// Returns whether the bytes begin with several matching frames in a row, because other data may look
    /// like a single header.
    static bool begins(QByteArrayView bytes, int count);
    /// Does the same for layers 1 to 3 only.
    static bool beginsMp3(QByteArrayView bytes, int count);

    bool goesWith(const MpegFrame &next) const {
        return version == next.version && layer == next.layer && rate == next.rate;
    }
};
