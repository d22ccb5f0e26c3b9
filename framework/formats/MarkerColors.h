#pragma once

#include <algorithm>
#include <array>

// The codes for the colours of markers in files.

inline constexpr std::array<int, 6> MarkerColorCodes = {33, 205, 341, 409, 273, 137};

constexpr int markerColorCode(int colorIndex) {
    const bool known = colorIndex >= 0 && size_t(colorIndex) < MarkerColorCodes.size();
    return MarkerColorCodes[known ? size_t(colorIndex) : 0];
}

/// Returns 0 for an unknown code.
constexpr int markerColorIndex(int code) {
    const auto found = std::find(MarkerColorCodes.begin(), MarkerColorCodes.end(), code);
    return found == MarkerColorCodes.end() ? 0 : int(found - MarkerColorCodes.begin());
}
