#pragma once

#include "framework/formats/QMSoundFormatReader.h"
#include "framework/formats/Speakers.h"
#include "framework/model/QMSoundData.h"
#include "platform/audio/StreamDescription.h"

#include <vector>

class CFile;
class QMProcessing;

/// Where the samples of a sound lie in a file.
struct StoredSamples {
    platform::StreamDescription format; ///< one that SampleDecoder knows
    int64_t position = 0;
    int64_t packets = 0; ///< all of them are there
};

/// Whether there can be such a sound, whatever a file claims.
bool isPossibleSound(double rate, int channels);

/// Reads samples into a sound of floats for each list of channels. Many stretches are read at the same
/// time.
platform::Result<std::vector<QMSoundData>> readSamples(CFile &file, const StoredSamples &samples,
                                                       const std::vector<std::vector<int>> &channels,
                                                       QMProcessing &task);

/// The same as tracks.
platform::Result<QMSoundFormatReader::Tracks> readTracks(CFile &file, const StoredSamples &samples,
                                                         const std::vector<TrackChannels> &layout,
                                                         QMProcessing &task);

/// Puts into the metadata what the samples are. The next save has as many bits, as far as it can.
void describeSamples(const platform::StreamDescription &format, int bits, QVariantMap &metadata);
