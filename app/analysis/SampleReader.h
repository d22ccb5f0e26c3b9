#pragma once

#include "framework/model/QMSoundData.h"
#include "framework/model/QMSoundSelection.h"
#include "platform/audio/AudioBuffers.h"

/// Reads the selected channels of a sound as floats. Positions outside the sound are silent. Each thread
/// needs a reader of its own. Throws a QMStorageError if reading fails.
class SampleReader {
public:
    explicit SampleReader(const QMSoundData &data, uint16_t channels = QMSoundSelection::AllChannels);

    int channels() const { return int(_channels.size()); } ///< the number of selected channels

    void read(int64_t position, int64_t frames);
    const float *channel(int index) const; ///< the samples that were read last

    /// Returns the mean of the channels. The pointer is valid until the next call. `step` is the distance to
    /// the position that will be needed next: if it is small, both are read together.
    const float *mixed(int64_t position, int64_t frames, int64_t step);

private:
    void mix(int64_t frames);

    const QMSoundData _data;
    std::vector<int> _channels;
    platform::AudioBlock _stored, _samples;
    std::vector<float> _mix;
    int64_t _mixStart = 0, _mixEnd = 0;
};
