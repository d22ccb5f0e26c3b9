#include "framework/sources/Quantisation.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <random>

Quantisation::Quantisation(const Settings &settings, int channels) : _settings(settings) {
    std::random_device seed;
    const auto word = [&seed] { return uint64_t(seed()) << 32 | seed(); };
    for (int i = 0; i < channels; i++)
        _noises.push_back({{word(), word()}});
}

void Quantisation::apply(float *samples, int64_t frames) {
    const double fullScale = std::ldexp(1.0, _settings.depth - 1); // in steps
    const auto limited = [fullScale](double steps) { return std::clamp(steps, -fullScale, fullScale - 1); };
    for (int64_t i = 0; i < frames; i++) {
        for (Noise &noise : _noises) {
            const float sample = std::isnan(*samples) ? 0 : *samples;
            const double exact = limited(sample * fullScale);
            // The previous error isn't compensated, either.
            if (_settings.nilpotent && exact == std::rint(exact)) {
                noise.error = 0;
                *samples++ = float(exact / fullScale);
                continue;
            }
            const double wanted = exact + noise.error;
            double step = double(int32_t(wanted + fullScale + 0.5)) - fullScale;
            if (_settings.dither)
                step += dither(wanted - step, noise);
            *samples++ = float(limited(step) / fullScale);
        }
    }
}

/// Returns a random number from 0 to 1, by xoroshiro128+.
static double nextRandom(uint64_t (&state)[2]) {
    const uint64_t first = state[0], second = state[1] ^ first, sum = first + state[1];
    state[0] = std::rotl(first, 24) ^ second ^ second << 16;
    state[1] = std::rotl(second, 37);
    return double(uint32_t(sum >> 32)) * 0x1p-32;
}

/// Returns by how many steps to deviate from the nearest one. The average equals the rest, which is at most
/// half a step.
double Quantisation::dither(double rest, Noise &noise) const {
    const double random = nextRandom(noise.random);
    const double next = std::copysign(1.0, rest);
    double chosen = 0;
    if (_settings.nilpotent) {
        chosen = random < std::abs(rest) ? next : 0;
    } else if (rest * 0.5 * (rest + next) + 0.125 > random) {
        chosen = next;
    } else if (0.875 - rest * 0.5 * (rest - next) < random) {
        chosen = -next;
    }
    noise.error = (rest - chosen) * 0.6;
    return chosen;
}

bool fitIntoBits(const float *samples, int64_t count, int bits) {
    constexpr float Rounding = 0x1.8p23F; // floats of this size have no fraction, so adding it rounds
    const auto steps = float(1 << (bits - 1));
    int between = 0;
    for (int64_t i = 0; i < count; i++) {
        const float step = samples[i] * steps;
        between |= step + Rounding - Rounding != step;
    }
    return !between;
}
