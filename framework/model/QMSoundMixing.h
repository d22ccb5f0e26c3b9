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

/// Returns a short sound that is faded in from silence, or out to silence.
QMSoundData faded(const QMSoundData &data, bool in);

/// Returns the interleaved samples of a short sound.
QByteArray bytesOf(const QMSoundData &data);

/// Returns the largest magnitude in all channels of a short sound.
float loudest(const QMSoundData &data);

/// Sound below this level could begin or end without an audible click.
constexpr float QuietLevel = 0.005F;
/// Returns whether a sound is that quiet at a frame.
bool isQuietAt(const QMSoundData &data, int64_t frame);
/// Return whether a sound pauses before or behind a position, where it could begin or end without a fade: not
/// only where it crosses zero, but for a millisecond. A drum hit may begin while the last one still rings.
bool pausesBefore(const QMSoundData &data, int64_t position);
bool pausesBehind(const QMSoundData &data, int64_t position);
