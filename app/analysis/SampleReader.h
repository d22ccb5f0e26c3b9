#pragma once

#include "framework/model/QMSoundData.h"
#include "framework/model/QMSoundSelection.h"
#include "platform/audio/AudioBuffers.h"

/// Reads the selected channels of a sound as floats, from anywhere. Outside the sound there is silence. Each
/// thread has a reader of its own. Throws a QMStorageError.
class SampleReader {
public:
    explicit SampleReader(const QMSoundData &data, uint16_t channels = QMSoundSelection::AllChannels);

    int channels() const { return int(_channels.size()); } ///< the selected ones

    void read(int64_t position, int64_t frames);
    const float *channel(int index) const; ///< of what was read

    /// The mean of the channels, until the next call. The next place to be wanted is so many frames away:
    /// where that is near, it is read at once.
    const float *mixed(int64_t position, int64_t frames, int64_t step);

private:
    void mix(int64_t frames);

    const QMSoundData _data;
    std::vector<int> _channels;
    platform::AudioBlock _stored, _samples;
    std::vector<float> _mix;
    int64_t _mixStart = 0, _mixEnd = 0;
};
