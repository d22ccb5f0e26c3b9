#pragma once

#include "app/formats/AdpcmDecoder.h"
#include "platform/audio/StreamDescription.h"

#include <optional>

/// Converts the samples of a file to those of a sound. The format may be linear PCM, or a simple codec whose
/// packets all have the same size.
///
/// Each thread needs a decoder of its own.
class SampleDecoder {
public:
    // Formats besides linear PCM:
    static constexpr uint32_t ALaw = platform::fourChars("alaw");
    static constexpr uint32_t MuLaw = platform::fourChars("ulaw");
    static constexpr uint32_t MicrosoftAdpcm = 0x6D730002;
    static constexpr uint32_t ImaAdpcm = 0x6D730011;
    static constexpr uint32_t AppleAdpcm = platform::fourChars("ima4");

    /// Returns the description of one of these formats. `bytes` and `frames` are those of a packet with all
    /// channels.
    static platform::StreamDescription packets(uint32_t format, double rate, int channels, int bytes,
                                               int frames);

    /// Returns nullopt if the format isn't supported.
    static std::optional<SampleDecoder> create(const platform::StreamDescription &format);

    /// Returns false if packets depend on the previous ones, so that a single decoder has to get all of them.
    static bool canStartAnywhere(const platform::StreamDescription &format) {
        return format.formatId != AppleAdpcm;
    }

    /// Decodes whole packets to interleaved frames. `bits` is the size of the resulting integers if the
    /// format is linear PCM, while 32 stands for floats. Damaged parts become silence.
    void decode(const std::byte *packets, int64_t count, int bits, std::byte *to);

private:
    explicit SampleDecoder(const platform::StreamDescription &format);

    platform::StreamDescription _format;
    AdpcmDecoder _adpcm;
};
