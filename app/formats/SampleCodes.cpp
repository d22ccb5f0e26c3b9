/*
 * Converts between one-byte codes and samples. Decoding looks up each code in a table computed at
 * compile time, and scales the value to a float. Encoding has a table for all 65,536 samples,
 * which is derived from the decoding table, so that both directions agree.
 */
#include "app/formats/SampleCodes.h"

#include <algorithm>
#include <array>
#include <utility>

namespace {

constexpr int fromALaw(int code) {
    code ^= 0x55;
    const int exponent = code >> 4 & 7, mantissa = (code & 15) << 4;
    // For example, code 0xAA becomes 0xFF above, so the exponent is 7 and the mantissa 240. The
    // result is (240 + 264) << 6 = 32256.
    const int value = exponent == 0 ? mantissa + 8 : (mantissa + 0x108) << (exponent - 1);
    return code & 0x80 ? value : -value;
}

constexpr int fromMuLaw(int code) {
    code ^= 0xFF;
    // Code 0x00 becomes 0xFF, which gives (120 + 132) << 7 = 32256, and -32124 after the bias of
    // 132 is removed.
    const int value = (((code & 15) << 3) + 0x84) << (code >> 4 & 7);
    return code & 0x80 ? 0x84 - value : value - 0x84;
}

using Values = std::array<int, 256>; ///< the 16-bit value of each code

constexpr Values valuesOf(int (*decode)(int)) {
    Values values = {};
    for (int code = 0; code < 256; code++)
        values[size_t(code)] = decode(code);
    return values;
}

constexpr Values ALawValues = valuesOf(fromALaw), MuLawValues = valuesOf(fromMuLaw);

const Values &valuesOf(SampleCode code) { return code == SampleCode::ALaw ? ALawValues : MuLawValues; }

using Codes = std::array<std::byte, 0x10000>; ///< the code of each 16-bit sample

Codes codesFor(const Values &values) {
    std::array<std::pair<int, int>, 256> sorted;
    for (int code = 0; code < 256; code++)
        sorted[size_t(code)] = {values[size_t(code)], code};
    std::sort(sorted.begin(), sorted.end());
    Codes codes;
    size_t nearest = 0;
    for (int sample = -0x8000; sample < 0x8000; sample++) {
        // Samples ascend, so the search can go on from the last result. It needs `<=` to get past
        // equal values: in µ-law, 0x7F and 0xFF both mean 0, and with `<` it would stay at the
        // first of them.
        while (nearest < 255 &&
               std::abs(sorted[nearest + 1].first - sample) <= std::abs(sorted[nearest].first - sample))
            nearest++;
        codes[size_t(sample + 0x8000)] = std::byte(sorted[nearest].second);
    }
    return codes;
}

} // namespace

void decodeSamples(SampleCode code, const std::byte *from, float *to, int64_t count) {
    const Values &values = valuesOf(code);
    for (int64_t i = 0; i < count; i++)
        to[i] = float(values[size_t(from[i])]) * 0x1p-15F;
}

void encodeSamples(SampleCode code, const int16_t *from, std::byte *to, int64_t count) {
    // The first call builds both tables. C++ lets other threads wait here until they are complete.
    static const Codes aLaw = codesFor(ALawValues), muLaw = codesFor(MuLawValues);
    const Codes &codes = code == SampleCode::ALaw ? aLaw : muLaw;
    for (int64_t i = 0; i < count; i++)
        to[i] = codes[size_t(from[i] + 0x8000)];
}
