#pragma once

#include "framework/model/QMSoundData.h"
#include "platform/base/Result.h"

#include <functional>

class QMProcessing;

/// Copies the selected channels of interleaved frames from one layout to another, in which they may be some
/// of more.
void copyChannels(const std::byte *from, const QMSoundQuality &fromQuality, uint16_t fromMask, std::byte *to,
                  const QMSoundQuality &toQuality, uint16_t toMask, int64_t frames);

/// Only some channels of a sound. Fails when the task is cancelled, and never without one.
platform::Result<QMSoundData> takeChannels(const QMSoundData &data, uint16_t mask,
                                           QMProcessing *task = nullptr);

/// A sound with other samples in some of its channels, as long as the longer of the two. The other channels
/// stay bit for bit as they are. Fails when the task is cancelled, and never without one.
platform::Result<QMSoundData> replaceChannels(const QMSoundData &data, const QMSoundData &selected,
                                              uint16_t mask, QMProcessing *task = nullptr);

/// A sound to be mixed: how loud each of its frames is.
struct QMMixedSound {
    QMSoundData data;
    std::function<double(int64_t frame)> gain;
};

/// The sum of short sounds of one quality.
QMSoundData mixSounds(const std::vector<QMMixedSound> &sounds, int64_t frames);

/// A short sound that comes from silence, or goes there.
QMSoundData faded(const QMSoundData &data, bool in);

/// Whether nobody would hear a click if a sound began or ended with that frame.
bool isQuietAt(const QMSoundData &data, int64_t frame);
