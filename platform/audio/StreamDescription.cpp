#include "platform/audio/StreamDescription.h"

namespace platform {

static StreamDescription pcm(double rate, int channels, int bits, uint32_t flags) {
    const bool interleaved = !(flags & StreamDescription::NonInterleaved);
    const uint32_t frame = uint32_t(bits / 8) * (interleaved ? uint32_t(channels) : 1);
    return {rate, StreamDescription::LinearPcm, flags, frame, 1, frame, uint32_t(channels), uint32_t(bits)};
}

StreamDescription StreamDescription::interleaved(double rate, int channels, int bits) {
    return pcm(rate, channels, bits, Packed | (bits == 32 ? Float : SignedInteger));
}

StreamDescription StreamDescription::native(double rate, int channels) {
    return pcm(rate, channels, 32, Packed | Float | NonInterleaved);
}

bool StreamDescription::isCanonical() const {
    return isPcm() && bitsPerChannel == 32 && (flags & ~NonInterleaved) == (Float | Packed);
}

StreamDescription StreamDescription::withRate(double newRate) const {
    StreamDescription changed = *this;
    changed.rate = newRate;
    return changed;
}

StreamDescription StreamDescription::withChannels(int count) const {
    return pcm(rate, count, int(bitsPerChannel), flags);
}

} // namespace platform
