#pragma once

#include "framework/model/QMSoundData.h"
#include "framework/model/QMSoundSelection.h"

#include <cmath>
#include <optional>
#include <vector>

class QMProcessing;

/// Measurements of a channel, with 1 as full scale.
struct ChannelStatistics {
    float min = INFINITY, max = -INFINITY;
    double sum = 0; ///< of all samples
    int64_t frames = 0;
    int64_t clipped = 0;
    /// Mean squares of windows. Each window begins in the middle of the previous one.
    double leastPower = INFINITY, mostPower = 0, sumOfPowers = 0;
    int64_t windows = 0;

    double offset() const { return sum / double(frames); }
    double power() const { return sumOfPowers / double(windows); }
};

/// Measures each selected channel, in the whole sound if there is no selection. `halfWindow` is at least one
/// frame. Returns nullopt if the task was cancelled. Throws a QMStorageError if reading fails.
std::optional<std::vector<ChannelStatistics>> statisticsOf(const QMSoundData &data,
                                                           const QMSoundSelection &selection,
                                                           int64_t halfWindow, QMProcessing &task);
