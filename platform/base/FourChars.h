#pragma once

#include <array>
#include <cstdint>

namespace platform {

/// Returns four characters as the number that stands for them in chunks, file types and codecs:
/// fourChars("RIFF").
consteval uint32_t fourChars(const char (&text)[5]) {
    uint32_t number = 0;
    for (int i = 0; i < 4; ++i)
        number = number << 8 | uint8_t(text[i]);
    return number;
}

/// Returns the four characters of such a number.
constexpr std::array<char, 4> lettersOf(uint32_t number) {
    return {char(number >> 24), char(number >> 16), char(number >> 8), char(number)};
}

} // namespace platform
