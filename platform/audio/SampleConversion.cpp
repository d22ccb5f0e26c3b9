#include "platform/audio/SampleConversion.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace platform {

// These loops are simple so that the compiler can vectorize them. They process so few samples at a time that
// these stay in the processor's first cache between the steps.
static constexpr int64_t Most = 2048;
static_assert(Most >= AudioBuffers::Most);

static uint16_t swapped(uint16_t word) { return __builtin_bswap16(word); }
static uint32_t swapped(uint32_t word) { return __builtin_bswap32(word); }
static uint64_t swapped(uint64_t word) { return __builtin_bswap64(word); }

template <class Word, std::endian Order> static Word load(const std::byte *from) {
    Word word;
    std::memcpy(&word, from, sizeof word);
    return Order == std::endian::native ? word : swapped(word);
}

template <std::endian Order, class Word> static void store(Word word, std::byte *to) {
    if (Order != std::endian::native)
        word = swapped(word);
    std::memcpy(to, &word, sizeof word);
}

/// Reads three bytes as the upper ones of a 32-bit integer. Also reads the fourth byte, whose value doesn't
/// matter.
template <std::endian Order> static int32_t load24(const std::byte *from) {
    const auto word = load<uint32_t, Order>(from);
    return int32_t(Order == std::endian::little ? word << 8 : word & 0xFFFFFF00);
}

template <std::endian Order>
static void toFloats(const StreamDescription &format, const std::byte *from, float *to, int64_t count) {
    switch (format.bitsPerChannel) {
    case 8: {
        const uint8_t middle = format.flags & StreamDescription::SignedInteger ? 0 : 0x80;
        for (int64_t i = 0; i < count; i++)
            to[i] = float(int8_t(uint8_t(from[i]) ^ middle)) * 0x1p-7F;
        break;
    }
    case 16:
        for (int64_t i = 0; i < count; i++)
            to[i] = float(int16_t(load<uint16_t, Order>(from + 2 * i))) * 0x1p-15F;
        break;
    case 24: {
        for (int64_t i = 0; i < count - 1; i++)
            to[i] = float(load24<Order>(from + 3 * i)) * 0x1p-31F;
        std::byte last[4] = {};
        std::copy_n(from + 3 * (count - 1), 3, last);
        to[count - 1] = float(load24<Order>(last)) * 0x1p-31F;
        break;
    }
    case 32:
        if (format.isFloat()) {
            for (int64_t i = 0; i < count; i++)
                to[i] = std::bit_cast<float>(load<uint32_t, Order>(from + 4 * i));
        } else {
            for (int64_t i = 0; i < count; i++)
                to[i] = float(int32_t(load<uint32_t, Order>(from + 4 * i))) * 0x1p-31F;
        }
        break;
    default:
        for (int64_t i = 0; i < count; i++)
            to[i] = float(std::bit_cast<double>(load<uint64_t, Order>(from + 8 * i)));
    }
}

template <int Bits> static int32_t rounded(float sample) {
    constexpr float Full = float(1U << (Bits - 1));
    // The largest float below full scale: floats keep only the upper bits of 32.
    constexpr float Highest = Bits == 32 ? 0x7FFFFF80 : Full - 1;
    float value = sample * Full;
    value = value == value ? value : 0;
    value = value > -Full ? value : -Full;
    value = value < Highest ? value : Highest;
    return int32_t(value + std::copysign(0.5F, value));
}

template <std::endian Order>
static void fromFloats(const StreamDescription &format, const float *from, std::byte *to, int64_t count) {
    switch (format.bitsPerChannel) {
    case 8: {
        const uint8_t middle = format.flags & StreamDescription::SignedInteger ? 0 : 0x80;
        for (int64_t i = 0; i < count; i++)
            to[i] = std::byte(uint8_t(rounded<8>(from[i])) ^ middle);
        break;
    }
    case 16:
        for (int64_t i = 0; i < count; i++)
            store<Order>(uint16_t(rounded<16>(from[i])), to + 2 * i);
        break;
    case 24: {
        int32_t values[Most];
        for (int64_t i = 0; i < count; i++)
            values[i] = rounded<24>(from[i]) * (Order == std::endian::little ? 1 : 0x100);
        // Each sample is written with an additional byte, which the next sample overwrites.
        for (int64_t i = 0; i < count - 1; i++)
            store<Order>(uint32_t(values[i]), to + 3 * i);
        std::byte last[4];
        store<Order>(uint32_t(values[count - 1]), last);
        std::copy_n(last, 3, to + 3 * (count - 1));
        break;
    }
    case 32:
        if (format.isFloat()) {
            for (int64_t i = 0; i < count; i++)
                store<Order>(std::bit_cast<uint32_t>(from[i]), to + 4 * i);
        } else {
            for (int64_t i = 0; i < count; i++)
                store<Order>(uint32_t(rounded<32>(from[i])), to + 4 * i);
        }
        break;
    default:
        for (int64_t i = 0; i < count; i++)
            store<Order>(std::bit_cast<uint64_t>(double(from[i])), to + 8 * i);
    }
}

/// Reads frames from several buffers into floats that are stored one channel after the other. The following
/// function does the reverse.
static void readFrames(const StreamDescription &format, const AudioBuffers &from, int64_t start, float *to,
                       int64_t frames) {
    const auto convert = format.flags & StreamDescription::BigEndian ? toFloats<std::endian::big>
                                                                     : toFloats<std::endian::little>;
    for (const AudioBuffer &buffer : from) {
        convert(format, buffer.data + start * format.bytesPerFrame, to, frames * buffer.channels);
        to += frames * buffer.channels;
    }
}

static void writeFrames(const StreamDescription &format, const float *from, const AudioBuffers &to,
                        int64_t start, int64_t frames) {
    const auto convert = format.flags & StreamDescription::BigEndian ? fromFloats<std::endian::big>
                                                                     : fromFloats<std::endian::little>;
    for (const AudioBuffer &buffer : to) {
        convert(format, from, buffer.data + start * format.bytesPerFrame, frames * buffer.channels);
        from += frames * buffer.channels;
    }
}

static void separate(const float *from, float *to, int channels, int64_t frames) {
    if (channels == 2) {
        for (int64_t i = 0; i < frames; i++) {
            to[i] = from[2 * i];
            to[frames + i] = from[2 * i + 1];
        }
        return;
    }
    for (int channel = 0; channel < channels; channel++) {
        for (int64_t i = 0; i < frames; i++)
            to[channel * frames + i] = from[i * channels + channel];
    }
}

static void interleave(const float *from, float *to, int channels, int64_t frames) {
    if (channels == 2) {
        for (int64_t i = 0; i < frames; i++) {
            to[2 * i] = from[i];
            to[2 * i + 1] = from[frames + i];
        }
        return;
    }
    for (int channel = 0; channel < channels; channel++) {
        for (int64_t i = 0; i < frames; i++)
            to[i * channels + channel] = from[channel * frames + i];
    }
}

bool canConvertSamples(const StreamDescription &format) {
    const uint32_t bits = format.bitsPerChannel;
    const uint32_t together = format.isInterleaved() ? format.channels : 1;
    if (!format.isPcm() || format.channels < 1 || format.channels > uint32_t(AudioBuffers::Most) ||
        format.bytesPerFrame != bits / 8 * together)
        return false;
    if (format.isFloat())
        return bits == 32 || bits == 64;
    return bits == 8 ||
           (format.flags & StreamDescription::SignedInteger && (bits == 16 || bits == 24 || bits == 32));
}

void convertSamples(const StreamDescription &fromFormat, const AudioBuffers &from,
                    const StreamDescription &toFormat, const AudioBuffers &to, int64_t frames) {
    if (frames == 0)
        return; // because there may be no buffers either
    assert(fromFormat.channels == toFormat.channels && from.channels() == to.channels());
    const int channels = int(fromFormat.channels);
    const bool alike = fromFormat.isInterleaved() == toFormat.isInterleaved() || channels == 1;
    const int64_t atOnce = Most / channels;
    float samples[Most], rearranged[Most];
    for (int64_t start = 0; start < frames; start += atOnce) {
        const int64_t count = std::min(atOnce, frames - start);
        readFrames(fromFormat, from, start, samples, count);
        if (!alike)
            (fromFormat.isInterleaved() ? separate : interleave)(samples, rearranged, channels, count);
        writeFrames(toFormat, alike ? samples : rearranged, to, start, count);
    }
}

} // namespace platform
