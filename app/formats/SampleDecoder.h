#pragma once

#include "platform/audio/StreamDescription.h"

#include <memory>
#include <optional>

/// Turns the samples of a file into those of a sound. The format may be linear PCM, or a simple codec whose
/// packets can each be decoded alone; then its framesPerPacket and bytesPerPacket say how long they are.
///
/// Each thread needs one of its own.
class SampleDecoder {
public:
    // formats beside linear PCM
    static constexpr uint32_t ALaw = platform::fourChars("alaw");
    static constexpr uint32_t MuLaw = platform::fourChars("ulaw");
    static constexpr uint32_t MicrosoftAdpcm = 0x6D730002;
    static constexpr uint32_t ImaAdpcm = 0x6D730011;

    /// None: nobody here knows that format.
    static std::optional<SampleDecoder> create(const platform::StreamDescription &format);

    SampleDecoder(SampleDecoder &&) noexcept;
    ~SampleDecoder();

    /// Whole packets to interleaved frames: of integers with that many bits where the format is linear PCM,
    /// and of floats with 32. What is damaged becomes silence.
    void decode(const std::byte *packets, int64_t count, int bits, std::byte *to);

private:
    class Codec;
    SampleDecoder(const platform::StreamDescription &format, std::unique_ptr<Codec> codec);

    platform::StreamDescription _format;
    std::unique_ptr<Codec> _codec; ///< of packets
};
