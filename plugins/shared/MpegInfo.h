#pragma once

#include <QByteArray>
#include <optional>

/// What an MP3 file tells about itself in a first frame without sound.
struct MpegInfo {
    enum Method { Unknown, Constant, Average, Variable }; ///< how the encoder chose the bit rate

    int64_t frames = 0; ///< those that follow. 0: it doesn't say
    Method method = Unknown;
    int averageRate = 0;           ///< that the encoder was to reach, in kbit/s. 0: it doesn't say
    std::optional<int> vbrQuality; ///< lame's -V

    static std::optional<MpegInfo> in(QByteArrayView firstFrame);
};

/// Sound of a constant rate, as lame wrote it: so many frames and bytes, and samples of each channel.
struct EncodedSound {
    int64_t frames, bytes, samples;

    /// A first frame that tells how much of the sound the encoder has added. lame leaves it out where it
    /// would be longer than the others.
    QByteArray infoFor(QByteArrayView firstFrame) const;
};
