#pragma once

#include "platform/audio/AudioBuffers.h"

namespace platform {

/// Returns whether convertSamples supports a format: packed linear PCM of 8 to 32 bits, or floats of 32 or 64
/// bits, in either byte order. Only 8-bit samples may be unsigned.
bool canConvertSamples(const StreamDescription &format);

/// Converts frames from one sample format to another: other samples, another byte order, interleaved or not.
/// Rates and numbers of channels must be equal. The buffers must not overlap.
///
/// All samples pass through 32-bit floats, where full scale is 1, so samples of up to 24 bits stay exact.
/// Integers are rounded and limited to their range, and values that are not a number become 0 in them.
void convertSamples(const StreamDescription &fromFormat, const AudioBuffers &from,
                    const StreamDescription &toFormat, const AudioBuffers &to, int64_t frames);

} // namespace platform
