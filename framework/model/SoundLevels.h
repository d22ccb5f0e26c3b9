#pragma once

#include "platform/base/Result.h"

#include <vector>

class QMProcessing;
class QMSoundData;
class QMSoundSelection;

// How loud a range of a sound is, in each of the selected channels: 1 is full scale. They fail when the task
// is cancelled, or samples can't be read.

/// The largest sample, whatever its sign. Exact, though most samples of a long sound needn't be read for it.
platform::Result<std::vector<double>> peakLevels(const QMSoundData &data, const QMSoundSelection &range,
                                                 QMProcessing &task);

/// The RMS of the loudest 200 ms, of which every 100 ms others begin. A shorter range is measured as a whole.
platform::Result<std::vector<double>> loudestPowers(const QMSoundData &data, const QMSoundSelection &range,
                                                    QMProcessing &task);
