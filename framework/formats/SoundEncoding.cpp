/*
 * Falls back on the width of the samples, where 3 bytes give 24 bits.
 */
#include "framework/formats/SoundEncoding.h"

#include "framework/formats/MetadataKeys.h"
#include "framework/model/QMSoundQuality.h"

int bitDepthOf(const QVariantMap &metadata, const QMSoundQuality &quality) {
    return metadata.value(key::BitDepth, 8 * quality.bytes()).toInt();
}
