#pragma once

#include "framework/sources/Quantisation.h"
#include "platform/audio/AudioBuffers.h"

#include <span>

/// Converts the samples of a sound to those of a file. It supports all formats of SampleDecoder except ADPCM.
/// The rate and the channels stay the same.
class SampleEncoder {
public:
    /// Creates an encoder. With dither, rounding to fewer bits causes slight noise instead of distortion.
    SampleEncoder(const platform::StreamDescription &sound, const platform::StreamDescription &file,
                  bool dithers);

    /// Encodes interleaved frames on all cores, and may change them. The result is valid until the next call,
    /// and only as long as the frames exist.
    std::span<const std::byte> encode(std::byte *frames, int64_t count);

private:
    /// The buffers of a thread, and the state that is continued in the next block.
    struct Part {
        Quantisation quantisation;
        platform::AudioBlock floats = {}, integers = {};
    };
    void encode(Part &part, std::byte *frames, int64_t count, std::byte *to) const;

    platform::StreamDescription _sound, _file;
    platform::StreamDescription _linear; ///< the format before a codec encodes the samples
    bool _dithers;
    std::vector<Part> _parts;
    std::vector<std::byte> _encoded;
};
