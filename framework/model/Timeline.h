#pragma once

#include <cstdint>
#include <memory>
#include <vector>

class QMTrack;

/// Returns the length of the timeline in frames, up to the end of the last sound. Tracks without sound are
/// ignored, wherever they begin.
int64_t timelineLength(const std::vector<std::shared_ptr<QMTrack>> &tracks);
