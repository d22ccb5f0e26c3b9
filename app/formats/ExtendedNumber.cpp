#include "app/formats/ExtendedNumber.h"

#include <cmath>
#include <cstdint>
#include <limits>

static constexpr int Bias = 16383, Infinite = 0x7FFF, Negative = 0x8000;

ExtendedNumber ConvertToIeeeExtended(double number) {
    if (number == 0)
        return {};
    int exponent = Infinite;
    uint64_t mantissa = 0;
    if (std::isfinite(number)) {
        mantissa = uint64_t(std::ldexp(std::frexp(std::abs(number), &exponent), 64));
        exponent += Bias - 1;
    }
    if (number < 0)
        exponent |= Negative;
    ExtendedNumber bytes = {std::byte(exponent >> 8), std::byte(exponent)};
    for (size_t i = 2; i < bytes.size(); i++)
        bytes[i] = std::byte(mantissa >> (8 * (9 - i)));
    return bytes;
}

double ConvertFromIeeeExtended(const ExtendedNumber &bytes) {
    const int exponent = std::to_integer<int>(bytes[0]) << 8 | std::to_integer<int>(bytes[1]);
    uint64_t mantissa = 0;
    for (size_t i = 2; i < bytes.size(); i++)
        mantissa = mantissa << 8 | std::to_integer<uint64_t>(bytes[i]);
    const double size = (exponent & Infinite) == Infinite
                            ? std::numeric_limits<double>::infinity()
                            : std::ldexp(double(mantissa), (exponent & Infinite) - Bias - 63);
    return exponent & Negative ? -size : size;
}
