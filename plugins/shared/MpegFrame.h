#pragma once

#include <QByteArrayView>
#include <optional>

/// One frame of MPEG audio, as its header describes it.
struct MpegFrame {
    static constexpr int Aac = 4; ///< as a layer, beside 1 to 3
    static constexpr int HeaderBytes = 4, AacHeaderBytes = 7;
    static constexpr char NoChecksum = 1, Padding = 2; ///< in the second and the third byte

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
