#include "framework/model/QMSoundMixing.h"

#include "framework/model/QMSoundSelection.h"
#include "framework/model/QMSoundStorer.h"
#include "platform/audio/SampleConversion.h"

#include <algorithm>
#include <cstring>

using platform::AudioBlock;

void copyChannels(const std::byte *from, const QMSoundQuality &fromQuality, uint16_t fromMask, std::byte *to,
                  const QMSoundQuality &toQuality, uint16_t toMask, int64_t frames) {
    const QMSoundSelection source(0, 0, fromMask), target(0, 0, toMask);
    const int bytes = fromQuality.bytes();
    int sourceChannel = 0;
    for (int channel = 0; channel < toQuality.channels(); channel++) {
        if (!target.channelSelected(channel))
            continue;
        while (!source.channelSelected(sourceChannel))
            sourceChannel++;
        for (int64_t i = 0; i < frames; i++)
            std::memcpy(to + i * toQuality.sample() + channel * bytes,
                        from + i * fromQuality.sample() + sourceChannel * bytes, size_t(bytes));
        sourceChannel++;
    }
}

QMSoundData takeChannels(const QMSoundData &data, uint16_t mask) {
    const QMSoundQuality quality = data.quality().qualityForSelection({0, 0, mask});
    QMSoundStorer storer(quality);
    AudioBlock all(data.quality().format(), storer.capacity());
    for (int64_t at = 0; at < data.length(); at += storer.capacity()) {
        const int64_t frames = std::min(storer.capacity(), data.length() - at);
        data.read(all.buffers()[0].data, at, frames);
        copyChannels(all.buffers()[0].data, data.quality(), mask, storer.buffers()[0].data, quality,
                     QMSoundSelection::AllChannels, frames);
        storer.add(frames);
    }
    return storer.finish();
}

QMSoundData replaceChannels(const QMSoundData &data, const QMSoundData &selected, uint16_t mask) {
    const int64_t length = std::max(data.length(), selected.length());
    QMSoundStorer storer(data.quality());
    AudioBlock some(selected.quality().format(), storer.capacity());
    for (int64_t at = 0; at < length; at += storer.capacity()) {
        const int64_t frames = std::min(storer.capacity(), length - at);
        std::byte *all = storer.buffers()[0].data;
        data.read(all, at, frames);
        selected.read(some.buffers()[0].data, at, frames);
        copyChannels(some.buffers()[0].data, selected.quality(), QMSoundSelection::AllChannels, all,
                     data.quality(), mask, frames);
        storer.add(frames);
    }
    return storer.finish();
}

QMSoundData mixSounds(const std::vector<QMMixedSound> &sounds, int64_t frames) {
    const QMSoundQuality quality = sounds.front().data.quality();
    const AudioBlock stored(quality.format(), frames), floats(quality.nativeFormat(), frames),
        sum(quality.nativeFormat(), frames);
    for (const auto &[data, gain] : sounds) {
        data.read(stored.buffers()[0].data, 0, frames);
        platform::convertSamples(quality.format(), stored.buffers(), quality.nativeFormat(), floats.buffers(),
                                 frames);
        for (int64_t i = 0; i < frames; i++) {
            const auto factor = float(gain(i));
            for (int channel = 0; channel < quality.channels(); channel++)
                sum.buffers().samples<float>(channel)[i] +=
                    floats.buffers().samples<float>(channel)[i] * factor;
        }
    }
    platform::convertSamples(quality.nativeFormat(), sum.buffers(), quality.format(), stored.buffers(),
                             frames);
    return QMSoundData::store(quality, stored.buffers()[0].data, frames);
}
