#pragma once

#include "app/formats/ImaChannel.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

/// Encodes samples to the format SampleDecoder::AppleAdpcm, in packets of 64 frames.
class AdpcmEncoder {
public:
    explicit AdpcmEncoder(int channels) : _channels(size_t(channels)) {}

    /// Returns the packets that these interleaved samples complete. They are valid until the next call.
    std::span<const std::byte> encode(std::span<const int16_t> samples);
    /// Returns the last packet, padded with silence, or nothing if no frames are left.
    std::span<const std::byte> finish();

private:
    void addPacket(const int16_t *frames);

    std::vector<ImaChannel> _channels;
    std::vector<int16_t> _waiting; ///< samples that don't fill a packet yet
    std::vector<std::byte> _packets;
};
