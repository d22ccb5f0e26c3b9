#pragma once

#include <QByteArray>
#include <optional>

/// The information in the first frame of an MP3 file, which contains no sound.
struct MpegInfo {
    enum Method { Unknown, Constant, Average, Variable }; ///< how the encoder chose the bit rate

    int64_t frames = 0; ///< the number of frames that follow; 0 if unknown
    int64_t bytes = 0;  ///< the size of this frame and those that follow; 0 if unknown
    Method method = Unknown;
    int averageRate = 0;           ///< the target in kbit/s; 0 if unknown
    std::optional<int> vbrQuality; ///< the value of lame's option -V

    static std::optional<MpegInfo> in(QByteArrayView firstFrame);
};

/// A sound with a constant bit rate that lame has written: its numbers of frames, bytes, and samples of each
/// channel.
struct EncodedSound {
    int64_t frames, bytes, samples;

    /// Returns a first frame that contains how many samples the encoder has added around the sound. lame
    /// omits it if it would be longer than the others.
    QByteArray infoFor(QByteArrayView firstFrame) const;
};
