#pragma once

#include "framework/model/QMSoundData.h"
#include "framework/model/QMSoundSelection.h"
#include "platform/audio/AudioBuffers.h"

#include <optional>
#include <vector>

class QMProcessing;

/// A buffer of floats for each channel. Outside the sound there is silence.
platform::AudioBlock floatSamples(const QMSoundData &data, const QMSoundSelection &range);

// Places in a sound. Searches through all of it look at summaries first, and read only samples that can be
// it. None: there is none, or the task was cancelled.

/// The frame with the largest magnitude in what is selected; the first one of equals.
std::optional<int64_t> findMaximum(const QMSoundData &data, const QMSoundSelection &selection,
                                   QMProcessing &task);

/// The next frame at full scale behind a place. Those that are joined to the place don't count.
std::optional<int64_t> findClipped(const QMSoundData &data, int64_t place, QMProcessing &task);

struct Silence {
    float level;    ///< no sample in it is louder; 1 is full scale
    int64_t length; ///< it lasts for more frames
};
/// The middles of the silences in what is selected; without a selection, in all. Gives up behind so many.
std::vector<int64_t> findSilences(const QMSoundData &data, const QMSoundSelection &selection,
                                  const Silence &wanted, size_t most, QMProcessing &task);

/// How many frames at the beginning, or at the end, are not louder than that: of a silent sound all.
std::optional<int64_t> silentFrames(const QMSoundData &data, float level, bool atEnd, QMProcessing &task);

/// Wider at each end, to the next place where the wave rises through zero. Of two channels both have to, or
/// else it is the quietest place. Without one within some 500 frames an end stays.
QMSoundSelection extendedToCrossings(const QMSoundData &data, const QMSoundSelection &selection);
