#pragma once

#include "framework/model/QMSoundData.h"
#include "framework/model/QMSoundSelection.h"

#include <cmath>
#include <optional>
#include <vector>

class QMProcessing;

/// What was measured of a channel. 1 is full scale.
struct ChannelStatistics {
    float min = INFINITY, max = -INFINITY;
    double sum = 0; ///< of all samples
    int64_t frames = 0;
    int64_t clipped = 0;
    /// The mean squares of windows, each of which begins in the middle of the one before.
    double leastPower = INFINITY, mostPower = 0, sumOfPowers = 0;
    int64_t windows = 0;

    double offset() const { return sum / double(frames); }
    double power() const { return sumOfPowers / double(windows); }
};

/// Of each selected channel; without a selection of the whole sound. Half a window is a frame at least. None:
/// the task was cancelled. Throws a QMStorageError.
std::optional<std::vector<ChannelStatistics>> statisticsOf(const QMSoundData &data,
                                                           const QMSoundSelection &selection,
                                                           int64_t halfWindow, QMProcessing &task);
