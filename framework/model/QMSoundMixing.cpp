#include "framework/model/QMSoundMixing.h"

#include "framework/model/QMSoundSelection.h"
#include "framework/model/QMSoundStorer.h"
#include "framework/services/QMProcessing.h"
#include "platform/audio/SampleConversion.h"

#include <algorithm>
#include <cmath>
#include <cstring>

using platform::AudioBlock;
using platform::Result;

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

/// Creates a sound by a function that writes the frames from a position on.
template <class F> static Result<QMSoundData> storeInSteps(const QMSoundQuality &quality, int64_t length,
                                                           QMProcessing *task, F write) {
    QMSoundStorer storer(quality);
    for (int64_t at = 0; at < length; at += storer.capacity()) {
        if (task && task->progressTask(double(at) / double(length)))
            return platform::Error::cancelled();
        const int64_t frames = std::min(storer.capacity(), length - at);
        write(storer.buffers()[0].data, at, frames);
        storer.add(frames);
    }
    return storer.finish();
}

Result<QMSoundData> takeChannels(const QMSoundData &data, uint16_t mask, QMProcessing *task) {
    const QMSoundQuality quality = data.quality().qualityForSelection({0, 0, mask});
    std::vector<std::byte> all;
    return storeInSteps(quality, data.length(), task, [&](std::byte *to, int64_t at, int64_t frames) {
        all.resize(size_t(frames * data.quality().sample()));
        data.read(all.data(), at, frames);
        copyChannels(all.data(), data.quality(), mask, to, quality, QMSoundSelection::AllChannels, frames);
    });
}

Result<QMSoundData> replaceChannels(const QMSoundData &data, const QMSoundData &selected, uint16_t mask,
                                    QMProcessing *task) {
    const int64_t length = std::max(data.length(), selected.length());
    std::vector<std::byte> some;
    return storeInSteps(data.quality(), length, task, [&](std::byte *to, int64_t at, int64_t frames) {
        some.resize(size_t(frames * selected.quality().sample()));
        data.read(to, at, frames);
        selected.read(some.data(), at, frames);
        copyChannels(some.data(), selected.quality(), QMSoundSelection::AllChannels, to, data.quality(), mask,
                     frames);
    });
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

double fadeGain(int64_t frame, int64_t frames) {
    return frame >= frames ? 1 : (1 - std::cos(M_PI * (double(frame) + 0.5) / double(frames))) / 2;
}

int64_t fadeInLength(int64_t fadeOut) { return (fadeOut + 9) / 10; }

QMSoundData faded(const QMSoundData &data, bool in) {
    const int64_t length = data.length(), frames = in ? fadeInLength(length) : length;
    return mixSounds({{data, [=](int64_t i) { return fadeGain(in ? i : length - 1 - i, frames); }}}, length);
}

bool isSilent(const QMSoundData &data) {
    constexpr float Silence = 0.0005F;
    const QMSoundQuality quality = data.quality();
    const int64_t frames = data.length();
    const AudioBlock stored(quality.format(), frames), floats(quality.nativeFormat(), frames);
    data.read(stored.buffers()[0].data, 0, frames);
    platform::convertSamples(quality.format(), stored.buffers(), quality.nativeFormat(), floats.buffers(),
                             frames);
    for (int channel = 0; channel < quality.channels(); channel++)
        for (int64_t i = 0; i < frames; i++)
            if (std::abs(floats.buffers().samples<float>(channel)[i]) >= Silence)
                return false;
    return true;
}

bool endsSilent(const QMSoundData &data, int64_t fade) {
    return isSilent(data.part(std::max<int64_t>(data.length() - (fade + 99) / 100, 0), data.length()));
}

QByteArray bytesOf(const QMSoundData &data) {
    QByteArray bytes(data.length() * data.quality().sample(), Qt::Uninitialized);
    data.read(bytes.data(), 0, data.length());
    return bytes;
}
