#pragma once

#include "framework/formats/QMSoundFormatReader.h"
#include "framework/formats/Speakers.h"
#include "framework/model/QMSoundData.h"
#include "platform/audio/StreamDescription.h"

#include <vector>

class QMProcessing;
class SourceFile;

/// Describes where the samples of a sound are in a file.
struct StoredSamples {
    platform::StreamDescription format; ///< a format that SampleDecoder supports
    int64_t position = 0;
    int64_t packets = 0; ///< all of them exist
};

/// Returns whether a sound can have these properties. Damaged files may claim anything.
bool isPossibleSound(double rate, int channels);

/// Creates a sound for each list of channels. A sound with all channels in a format that needs no decoding
/// refers to the file until its samples are copied. Others are decoded at once, on several cores.
platform::Result<std::vector<QMSoundData>> readSamples(const std::shared_ptr<SourceFile> &file,
                                                       const StoredSamples &samples,
                                                       const std::vector<std::vector<int>> &channels,
                                                       QMProcessing &task);

/// Does the same, and returns tracks.
platform::Result<QMSoundFormatReader::Tracks> readTracks(const std::shared_ptr<SourceFile> &file,
                                                         const StoredSamples &samples,
                                                         const std::vector<TrackChannels> &layout,
                                                         QMProcessing &task);

/// Returns the bytes per sample with which a sound is stored. Integers remain integers as long as floats can
/// represent all of them.
int bytesToStore(const platform::StreamDescription &format);

/// Replaces values that aren't numbers by silence. Effects with a memory, such as echoes, would never recover
/// from them.
void silenceNonFinite(float *samples, int64_t count);

/// Describes the samples in the metadata. The next save uses the same number of bits, if the format allows
/// it.
void describeSamples(const platform::StreamDescription &format, int bits, QVariantMap &metadata);
