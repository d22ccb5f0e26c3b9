#pragma once

#include <QVariantMap>

class QMSoundQuality;

/// How the sound of a file is encoded.
struct SoundEncoding {
    bool isLossless = true;
    double rate = 0;
    int bits = 0;    ///< per sample, if the encoding is lossless
    int bitRate = 0; ///< in kbit/s, if the encoding is lossy; 0 if unknown

    bool operator==(const SoundEncoding &) const = default;
};

/// Returns the bits that a sample has by the metadata, or those of the sound where it says nothing.
int bitDepthOf(const QVariantMap &metadata, const QMSoundQuality &quality);
