#pragma once

#include "framework/formats/QMSoundFormatReader.h"
#include "framework/formats/Speakers.h"
#include "framework/model/QMSoundData.h"
#include "platform/audio/StreamDescription.h"

#include <vector>

class QMProcessing;
class SourceFile;

/// Where the samples of a sound lie in a file.
struct StoredSamples {
    platform::StreamDescription format; ///< one that SampleDecoder knows
    int64_t position = 0;
    int64_t packets = 0; ///< all of them are there
};

/// Whether there can be such a sound, whatever a file claims.
bool isPossibleSound(double rate, int channels);

/// Makes a sound of floats for each list of channels. One with all of them, whose samples can be found as
/// they are, refers to the file until somebody keeps it; the others are read, many stretches at a time.
platform::Result<std::vector<QMSoundData>> readSamples(const std::shared_ptr<SourceFile> &file,
                                                       const StoredSamples &samples,
                                                       const std::vector<std::vector<int>> &channels,
                                                       QMProcessing &task);

/// The same as tracks.
platform::Result<QMSoundFormatReader::Tracks> readTracks(const std::shared_ptr<SourceFile> &file,
                                                         const StoredSamples &samples,
                                                         const std::vector<TrackChannels> &layout,
                                                         QMProcessing &task);

/// Bytes of each sample as it is kept: integers stay what they are as long as floats hold them all.
int bytesToStore(const platform::StreamDescription &format);

/// Effects with a memory, such as echoes, would never come back from it.
void silenceWhatIsNoNumber(float *samples, int64_t count);

/// Puts into the metadata what the samples are. The next save has as many bits, as far as it can.
void describeSamples(const platform::StreamDescription &format, int bits, QVariantMap &metadata);
