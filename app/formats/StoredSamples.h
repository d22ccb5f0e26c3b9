#pragma once

#include "framework/model/QMSoundData.h"
#include "platform/audio/StreamDescription.h"
#include "platform/base/Result.h"

#include <vector>

class CFile;
class QMProcessing;

/// Where the samples of a sound lie in a file.
struct StoredSamples {
    platform::StreamDescription format; ///< one that SampleDecoder knows
    int64_t position = 0;
    int64_t packets = 0; ///< all of them are there
};

/// Reads samples into a sound of floats for each list of channels. Many stretches are read at the same
/// time.
platform::Result<std::vector<QMSoundData>> readSamples(CFile &file, const StoredSamples &samples,
                                                       const std::vector<std::vector<int>> &channels,
                                                       QMProcessing &task);
