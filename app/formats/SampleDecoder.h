#pragma once

#include "app/formats/AdpcmDecoder.h"
#include "platform/audio/StreamDescription.h"

#include <optional>

/// Turns the samples of a file into those of a sound. The format may be linear PCM, or a simple codec with
/// packets of one length.
///
/// Each thread needs one of its own.
class SampleDecoder {
public:
    // formats beside linear PCM
    static constexpr uint32_t ALaw = platform::fourChars("alaw");
    static constexpr uint32_t MuLaw = platform::fourChars("ulaw");
    static constexpr uint32_t MicrosoftAdpcm = 0x6D730002;
    static constexpr uint32_t ImaAdpcm = 0x6D730011;
    static constexpr uint32_t AppleAdpcm = platform::fourChars("ima4");

    /// One of them: how many bytes and frames a packet of all channels has.
    static platform::StreamDescription packets(uint32_t format, double rate, int channels, int bytes,
                                               int frames);

    /// None: nobody here knows that format.
    static std::optional<SampleDecoder> create(const platform::StreamDescription &format);

    /// No: each packet goes on from the one before it, so that one decoder has to get them all.
    static bool canStartAnywhere(const platform::StreamDescription &format) {
        return format.formatId != AppleAdpcm;
    }

    /// Whole packets to interleaved frames: of integers with that many bits where the format is linear PCM,
    /// and of floats with 32. What is damaged becomes silence.
    void decode(const std::byte *packets, int64_t count, int bits, std::byte *to);

private:
    explicit SampleDecoder(const platform::StreamDescription &format);

    platform::StreamDescription _format;
    AdpcmDecoder _adpcm;
};
