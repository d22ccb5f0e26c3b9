#pragma once

#include "app/formats/ImaChannel.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

/// Makes packets of 64 frames, as SampleDecoder::AppleAdpcm names them.
class AdpcmEncoder {
public:
    explicit AdpcmEncoder(int channels) : _channels(size_t(channels)) {}

    /// Returns the packets that interleaved samples have filled. They hold until the next call.
    std::span<const std::byte> encode(std::span<const int16_t> samples);
    /// Returns the last packet, filled up with silence, or nothing when all frames have left.
    std::span<const std::byte> finish();

private:
    void addPacket(const int16_t *frames);

    std::vector<ImaChannel> _channels;
    std::vector<int16_t> _waiting; ///< samples that don't fill a packet yet
    std::vector<std::byte> _packets;
};
