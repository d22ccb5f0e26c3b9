#pragma once

#include <array>
#include <cstddef>

// The 80-bit numbers of old processors, big-endian, in which AIFF files keep their rate.

using ExtendedNumber = std::array<std::byte, 10>;

/// What is not a number becomes infinite.
ExtendedNumber ConvertToIeeeExtended(double number);
double ConvertFromIeeeExtended(const ExtendedNumber &bytes);
