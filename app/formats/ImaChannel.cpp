#include "app/formats/ImaChannel.h"

#include <algorithm>
#include <array>
#include <cstdlib>

static constexpr std::array<int, ImaChannel::Steps> Sizes = {
    7,    8,     9,     10,    11,    12,    13,    14,    16,    17,    19,    21,    23,    25,   28,
    31,   34,    37,    41,    45,    50,    55,    60,    66,    73,    80,    88,    97,    107,  118,
    130,  143,   157,   173,   190,   209,   230,   253,   279,   307,   337,   371,   408,   449,  494,
    544,  598,   658,   724,   796,   876,   963,   1060,  1166,  1282,  1411,  1552,  1707,  1878, 2066,
    2272, 2499,  2749,  3024,  3327,  3660,  4026,  4428,  4871,  5358,  5894,  6484,  7132,  7845, 8630,
    9493, 10442, 11487, 12635, 13899, 15289, 16818, 18500, 20350, 22385, 24623, 27086, 29794, 32767};

static constexpr std::array Parts = {4, 2, 1}; // the parts of a step, in quarters

int ImaChannel::stepSize() const { return Sizes[size_t(step)]; }

void ImaChannel::go(int code, int change) {
    static constexpr std::array<int, 8> Changes = {-1, -1, -1, -1, 2, 4, 6, 8};
    last = std::clamp(last + (code & 8 ? -change : change), -0x8000, 0x7FFF);
    step = std::clamp(step + Changes[size_t(code & 7)], 0, Steps - 1);
}

void ImaChannel::follow(int code) { go(code, (2 * (code & 7) + 1) * stepSize() >> 3); }

void ImaChannel::followInParts(int code) {
    int change = stepSize() >> 3;
    for (const int part : Parts)
        change += code & part ? stepSize() * part >> 2 : 0;
    go(code, change);
}

int ImaChannel::codeFor(int sample) const {
    int code = sample < last ? 8 : 0, rest = std::abs(sample - last);
    for (const int part : Parts) {
        const int change = stepSize() * part >> 2;
        if (rest < change)
            continue;
        code |= part;
        rest -= change;
    }
    return code;
}
