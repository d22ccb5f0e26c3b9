#include "framework/effects/QMGainEffect.h"

#include <algorithm>
#include <array>

void QMGainEffect::transformRange(const platform::AudioBuffers &buffers, int64_t position, int64_t frames) {
    std::array<float, 1024> gains; // small enough for the cache
    for (int64_t done = 0; done < frames; done += int64_t(gains.size())) {
        const auto count = size_t(std::min(frames - done, int64_t(gains.size())));
        findGains(position + done, std::span(gains).first(count));
        for (int channel = 0; channel < buffers.count(); channel++) {
            float *samples = buffers.samples<float>(channel) + done;
            for (size_t i = 0; i < count; i++)
                samples[i] *= gains[i];
        }
    }
}
