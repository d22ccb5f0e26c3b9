#pragma once

#include "framework/model/QMSoundData.h"
#include "platform/base/Result.h"

#include <QByteArray>
#include <functional>

class QMProcessing;

/// Copies the selected channels of interleaved frames to the selected channels of another layout.
void copyChannels(const std::byte *from, const QMSoundQuality &fromQuality, uint16_t fromMask, std::byte *to,
                  const QMSoundQuality &toQuality, uint16_t toMask, int64_t frames);

/// Returns a sound with only some of the channels. Fails only if there is a task and it is cancelled.
platform::Result<QMSoundData> takeChannels(const QMSoundData &data, uint16_t mask,
                                           QMProcessing *task = nullptr);

/// Returns a sound in which some channels are replaced. Its length is that of the longer sound, and the other
/// channels stay bit for bit the same. Fails only if there is a task and it is cancelled.
platform::Result<QMSoundData> replaceChannels(const QMSoundData &data, const QMSoundData &selected,
                                              uint16_t mask, QMProcessing *task = nullptr);

/// A sound to mix, with a function that returns the gain of each frame.
struct QMMixedSound {
    QMSoundData data;
    std::function<double(int64_t frame)> gain;
};

/// Mixes short sounds of one quality.
QMSoundData mixSounds(const std::vector<QMMixedSound> &sounds, int64_t frames);

/// Returns the gain of a frame in a smooth fade from silence. With the same fade backwards, it adds up to 1.
double fadeGain(int64_t frame, int64_t frames);

/// Returns how long a sound fades in where others fade out for that many frames. This is quick, because a
/// drum hit needs its attack.
int64_t fadeInLength(int64_t fadeOut);

/// Returns a short sound that is faded out to silence, or quickly in.
QMSoundData faded(const QMSoundData &data, bool in);

/// Returns whether a short sound is almost silent.
bool isSilent(const QMSoundData &data);
/// Returns whether a sound is almost silent at its end, as it is after a fade of that many frames.
bool endsSilent(const QMSoundData &data, int64_t fade);

/// Returns the interleaved samples of a short sound.
QByteArray bytesOf(const QMSoundData &data);
