#pragma once

#include <cstdint>
#include <memory>
#include <vector>

class QMTrack;

/// How many frames a timeline has: to the end of the last sound. A track without any counts for nothing,
/// wherever it begins.
int64_t timelineLength(const std::vector<std::shared_ptr<QMTrack>> &tracks);
