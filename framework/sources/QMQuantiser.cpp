#include "framework/sources/QMQuantiser.h"

#include "platform/events/Threads.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <random>

using platform::StreamDescription;

// Each sample waits for the error of the one before it, so that no vectors can be made here. Instead, blocks
// of many frames are cut into parts, which are worked on side by side.
static constexpr int Parts = 8;
static constexpr int64_t Many = 16384;

std::shared_ptr<QMAudioSource> QMQuantiser::quantised(const std::shared_ptr<QMAudioSource> &source, int bits,
                                                      bool dither) {
    const auto quantiser = std::make_shared<QMQuantiser>(source);
    const StreamDescription format = source->format();
    if (!format.isCanonical())
        quantiser->setFormat(StreamDescription::interleaved(format.rate, int(format.channels), 32));
    quantiser->setDepth(bits);
    quantiser->setDither(dither);
    quantiser->setNilpotent(true);
    return quantiser;
}

bool QMQuantiser::setFormat(const StreamDescription &format) {
    return format.isFloat() && format.bitsPerChannel == 32 && QMAudioTransformer::setFormat(format);
}

void QMQuantiser::start() {
    std::random_device seed;
    const auto word = [&seed] { return uint64_t(seed()) << 32 | seed(); };
    _noises.clear();
    for (uint32_t i = 0; i < Parts * format().channels; i++)
        _noises.push_back({{word(), word()}});
    QMAudioTransformer::start();
}

void QMQuantiser::stop() {
    _noises.clear();
    QMAudioTransformer::stop();
}

void QMQuantiser::transformData(const platform::AudioBuffers &buffers, int64_t &frames) {
    if (_noises.empty())
        return;
    const int parts = frames >= Many ? Parts : 1;
    const int64_t length = (frames + parts - 1) / parts;
    platform::parallel(parts, [&](int part) {
        const int64_t first = part * length;
        Noise *noises = &_noises[_noises.size() / Parts * size_t(part)];
        for (int i = 0; i < buffers.count(); i++) {
            const int channels = buffers[i].channels;
            quantise(buffers.samples<float>(i) + first * channels, channels, std::min(length, frames - first),
                     noises);
            noises += channels;
        }
    });
}

void QMQuantiser::quantise(float *samples, int channels, int64_t frames, Noise *noises) const {
    const double fullScale = std::ldexp(1.0, _depth - 1); // in steps
    const auto limited = [fullScale](double steps) { return std::clamp(steps, -fullScale, fullScale - 1); };
    for (int64_t i = 0; i < frames; i++) {
        for (int channel = 0; channel < channels; channel++, samples++) {
            const float sample = std::isnan(*samples) ? 0 : *samples;
            const double exact = limited(sample * fullScale);
            if (_nilpotent && exact == std::rint(exact)) { // nor does it make up for the one before
                noises[channel].error = 0;
                *samples = float(exact / fullScale);
                continue;
            }
            const double wanted = exact + noises[channel].error;
            double step = double(int32_t(wanted + fullScale + 0.5)) - fullScale;
            if (_dither)
                step += dither(wanted - step, noises[channel]);
            *samples = float(limited(step) / fullScale);
        }
    }
}

/// 0 to 1, by xoroshiro128+.
static double nextRandom(uint64_t (&state)[2]) {
    const uint64_t first = state[0], second = state[1] ^ first, sum = first + state[1];
    state[0] = std::rotl(first, 24) ^ second ^ second << 16;
    state[1] = std::rotl(second, 37);
    return double(uint32_t(sum >> 32)) * 0x1p-32;
}

/// Which step to take beyond the nearest one: on average that is the rest, which lies up to half a step from
/// it.
double QMQuantiser::dither(double rest, Noise &noise) const {
    const double random = nextRandom(noise.random);
    const double next = std::copysign(1.0, rest);
    double chosen = 0;
    if (_nilpotent) {
        chosen = random < std::abs(rest) ? next : 0;
    } else if (rest * 0.5 * (rest + next) + 0.125 > random) {
        chosen = next;
    } else if (0.875 - rest * 0.5 * (rest - next) < random) {
        chosen = -next;
    }
    noise.error = (rest - chosen) * 0.6;
    return chosen;
}
