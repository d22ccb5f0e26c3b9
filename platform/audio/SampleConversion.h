#pragma once

#include "platform/audio/AudioBuffers.h"

namespace platform {

/// Whether convertSamples knows such samples: packed linear PCM of 8 to 32 bits, or floats of 32 or 64, in
/// either byte order. Only 8 bits may be unsigned.
bool canConvertSamples(const StreamDescription &format);

/// Writes frames in another form: other samples, another byte order, interleaved or not. Rates and channels
/// must be the same. The buffers must not overlap.
///
/// Everything passes through 32-bit floats, where full scale is 1: samples of up to 24 bits come back as they
/// were. Integers are rounded and held to their range, and what is not a number becomes silence in them.
void convertSamples(const StreamDescription &fromFormat, const AudioBuffers &from,
                    const StreamDescription &toFormat, const AudioBuffers &to, int64_t frames);

} // namespace platform
