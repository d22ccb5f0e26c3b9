#include "framework/sources/QMFloatTransformer.h"

#include <algorithm>

using platform::AudioBuffers;

bool QMFloatTransformer::retrieveData(const AudioBuffers &buffers, int64_t &frames) {
    if (!input().retrieveData(buffers, frames))
        return false;
    transform(buffers, frames);
    return frames > 0;
}

void QMFloatTransformer::transform(const AudioBuffers &buffers, int64_t &frames) {
    if (!_bypass)
        return transformData(buffers, frames);
    const platform::AudioBlock unheard(format(), frames);
    for (int channel = 0; channel < buffers.count(); channel++)
        std::copy_n(buffers.samples<const float>(channel), frames, unheard.buffers().samples<float>(channel));
    transformData(unheard.buffers(), frames);
}
