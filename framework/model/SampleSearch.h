#pragma once

#include "framework/model/QMSoundData.h"
#include "framework/model/QMSoundSelection.h"
#include "platform/audio/AudioBuffers.h"

#include <optional>
#include <vector>

class QMProcessing;

/// Returns floats, with a buffer for each channel. Positions outside the sound are silent.
platform::AudioBlock floatSamples(const QMSoundData &data, const QMSoundSelection &range);

// The following functions search in a sound. They first use its summaries, and read only samples that may
// match. They return no value if nothing is found, or if the task was cancelled.

/// Returns the first frame with the largest magnitude in the selection.
std::optional<int64_t> findMaximum(const QMSoundData &data, const QMSoundSelection &selection,
                                   QMProcessing &task);

/// Returns the next frame at full scale behind a position. Frames that adjoin the position without a break
/// don't count.
std::optional<int64_t> findClipped(const QMSoundData &data, int64_t place, QMProcessing &task);

struct Silence {
    float level;    ///< the loudest sample allowed; 1 is full scale
    int64_t length; ///< the silence has to be longer than that, in frames
};
/// Returns the middles of the silences in the selection, or in the whole sound if it is empty. Stops after
/// that many.
std::vector<int64_t> findSilences(const QMSoundData &data, const QMSoundSelection &selection,
                                  const Silence &wanted, size_t most, QMProcessing &task);

/// Returns how many frames at the beginning or the end don't exceed the level: all frames, if the sound is
/// silent.
std::optional<int64_t> silentFrames(const QMSoundData &data, float level, bool atEnd, QMProcessing &task);

/// Extends both ends of the selection to the next place where the wave rises through zero. With two channels,
/// both have to do so at the same place; otherwise the quietest place is used. If there is none within some
/// 500 frames, the end stays.
QMSoundSelection extendedToCrossings(const QMSoundData &data, const QMSoundSelection &selection);
