#pragma once

#include "platform/base/Result.h"

#include <vector>

class QMProcessing;
class QMSoundData;
class QMSoundSelection;

// Levels of a range of a sound, for each selected channel: 1 is full scale. Both functions fail if the task
// is cancelled, or if samples can't be read.

/// Returns the largest magnitude. It is exact, although most samples of a long sound needn't be read.
platform::Result<std::vector<double>> peakLevels(const QMSoundData &data, const QMSoundSelection &range,
                                                 QMProcessing &task);

/// Returns the RMS of the loudest 200 ms, compared in steps of 100 ms. A shorter range is measured as a
/// whole.
platform::Result<std::vector<double>> loudestPowers(const QMSoundData &data, const QMSoundSelection &range,
                                                    QMProcessing &task);
