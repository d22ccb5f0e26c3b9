/*
 * Pulls frames from the input into the caller's buffers and transforms them there, or in a scratch
 * copy while bypassed.
 */
#include "framework/sources/QMFloatTransformer.h"

using platform::AudioBuffers;

bool QMFloatTransformer::retrieveData(const AudioBuffers &buffers, int64_t &frames) {
    if (!input().retrieveData(buffers, frames))
        return false;
    transform(buffers, frames);
    return frames > 0;
}

void QMFloatTransformer::transform(const AudioBuffers &buffers, int64_t &frames) {
    // Read once per block, so a switch from another thread never splits one.
    if (!_bypass)
        return transformData(buffers, frames);
    const platform::AudioBlock unheard(format(), frames);
    unheard.buffers().copyFrom(buffers, frames * int64_t(sizeof(float)));
    transformData(unheard.buffers(), frames);
}
