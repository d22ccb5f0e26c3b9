/*
 * Converts samples from the sound's format to floats in buffers that later calls reuse, and keeps
 * a stretch of the channels' mean so that overlapping requests need no new reading.
 */
#include "app/analysis/SampleReader.h"

#include "platform/audio/SampleConversion.h"

#include <algorithm>

SampleReader::SampleReader(const QMSoundData &data, uint16_t channels) : _data(data) {
    const int count = data.quality().channels();
    const QMSoundSelection selected = QMSoundSelection(0, 0, channels).forChannels(count);
    for (int channel = 0; channel < count; ++channel)
        if (selected.channelSelected(channel))
            _channels.push_back(channel);
}

void SampleReader::read(int64_t position, int64_t frames) {
    const QMSoundQuality &quality = _data.quality();
    if (frames > _stored.frames()) {
        _stored = platform::AudioBlock(quality.format(), frames);
        _samples = platform::AudioBlock(quality.nativeFormat(), frames);
    }
    _data.read(_stored.buffers()[0].data, position, frames);
    platform::convertSamples(quality.format(), _stored.buffers(), quality.nativeFormat(), _samples.buffers(),
                             frames);
}

const float *SampleReader::channel(int index) const {
    // `index` counts the selected channels: with only the second one selected, channel(0) gives
    // its samples.
    return _samples.buffers().samples<float>(_channels[size_t(index)]);
}

const float *SampleReader::mixed(int64_t position, int64_t frames, int64_t step) {
    if (position < _mixStart || position + frames > _mixEnd) {
        constexpr int64_t Places = 32, Most = 1 << 17;
        // For 4096 frames in steps of 512, 20480 are read, which also serve the next 32 positions.
        // If the step is no smaller than the request, reading ahead would not save anything.
        const int64_t length = step < frames ? frames + std::min(Places * step, Most) : frames;
        read(position, length);
        mix(length);
        // Set after reading, so that an exception leaves the old range, which still fits _mix.
        _mixStart = position;
        _mixEnd = position + length;
    }
    return _mix.data() + (position - _mixStart);
}

void SampleReader::mix(int64_t frames) {
    // Needs at least one selected channel.
    _mix.assign(channel(0), channel(0) + frames);
    for (int index = 1; index < channels(); ++index)
        std::transform(_mix.begin(), _mix.end(), channel(index), _mix.begin(), std::plus());
    if (channels() > 1)
        for (float &sample : _mix)
            sample /= float(channels());
}
