#pragma once

#include "platform/base/FourChars.h"

#include <cstdint>

namespace platform {

/// Describes how the samples of a stream are stored in memory or in a file. A default-constructed description
/// is empty.
struct StreamDescription {
    enum Flag : uint32_t {
        Float = 0x1,
        BigEndian = 0x2,
        SignedInteger = 0x4,
        Packed = 0x8,
        NonInterleaved = 0x20,
    };
    static constexpr uint32_t LinearPcm = fourChars("lpcm");

    double rate = 0;
    uint32_t formatId = 0;
    uint32_t flags = 0;
    uint32_t bytesPerPacket = 0;
    uint32_t framesPerPacket = 0;
    /// The size of a frame in one buffer: that of a single sample if the stream is not interleaved.
    uint32_t bytesPerFrame = 0;
    uint32_t channels = 0;
    uint32_t bitsPerChannel = 0;

    /// Returns a description of packed samples in the machine's byte order: floats for 32 bits, signed
    /// integers for fewer.
    static StreamDescription interleaved(double rate, int channels, int bits);
    /// Returns the format that effects, mixers and devices work with: 32-bit floats, with a buffer for each
    /// channel.
    static StreamDescription native(double rate, int channels);

    bool operator==(const StreamDescription &) const = default;

    bool isEmpty() const { return formatId == 0; }
    bool isPcm() const { return formatId == LinearPcm; }
    bool isFloat() const { return flags & Float; }
    bool isInterleaved() const { return !(flags & NonInterleaved); }
    /// Returns true for 32-bit floats in the machine's byte order, interleaved or not.
    bool isCanonical() const;
    int bufferCount() const { return isInterleaved() ? 1 : int(channels); }

    StreamDescription withRate(double newRate) const;
    StreamDescription withChannels(int count) const;
};

} // namespace platform
