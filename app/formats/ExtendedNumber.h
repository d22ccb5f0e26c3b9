#pragma once

#include <array>
#include <cstddef>

// The 80-bit floating-point numbers of old processors, in big-endian order. AIFF files use them for the
// sample rate.

using ExtendedNumber = std::array<std::byte, 10>;

/// Converts to such a number. Everything that isn't a number becomes infinite.
ExtendedNumber ConvertToIeeeExtended(double number);
double ConvertFromIeeeExtended(const ExtendedNumber &bytes);
