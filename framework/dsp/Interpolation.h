#pragma once

#include <cstdint>
#include <span>

/// Returns the number of frames on each side of a gap from which it is rebuilt. Both sides together must have
/// at least that many.
int64_t interpolationContext(int64_t gap);

/// Rebuilds a short gap in one channel from similar passages in the sound around it. All other samples stay
/// unchanged. Returns false if there is too little sound around the gap.
bool interpolate(std::span<float> samples, int64_t gapStart, int64_t gapEnd);
