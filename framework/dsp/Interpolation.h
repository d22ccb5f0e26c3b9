#pragma once

#include <cstdint>
#include <span>

/// Frames on each side of a gap of that length from which it is rebuilt. So many on both sides together are
/// the least.
int64_t interpolationContext(int64_t gap);

/// Rebuilds a short gap in one channel from the sound around it: from what looks like the sound beside the
/// gap, and goes on there. All other samples stay as they are. No: there is too little sound to do it.
bool interpolate(std::span<float> samples, int64_t gapStart, int64_t gapEnd);
