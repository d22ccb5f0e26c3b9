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

    /// The next place to be wanted is so many frames away: where that is near, it is read at once.
    void read(int64_t position, int64_t frames, int64_t step);
    const float *channel(int index) const; ///< of what was read, until the next call

private:
    void load(int64_t position, int64_t frames);

    const QMSoundData _data;
    std::vector<int> _channels;
    platform::AudioBlock _stored, _samples;
    int64_t _start = 0, _end = 0; ///< of what is there
    int64_t _offset = 0;          ///< of what is wanted, in that
};
