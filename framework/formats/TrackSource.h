#pragma once

#include "platform/base/Result.h"

#include <memory>
#include <vector>

class QMAudioSource;
class QMTrack;

/// Returns all channels of some tracks, with their envelopes and effects, side by side in the given order (if
/// it is empty, in their own), from the start of the timeline to the end of the longest track.
platform::Result<std::shared_ptr<QMAudioSource>>
sourceOfChannels(const std::vector<std::shared_ptr<QMTrack>> &tracks, const std::vector<int> &order = {});

/// Returns the time at which the last of the tracks ends, in seconds on the timeline.
double secondsOf(const std::vector<std::shared_ptr<QMTrack>> &tracks);
