#pragma once

#include "framework/sources/Quantisation.h"
#include "platform/audio/AudioBuffers.h"

#include <span>

/// Turns the samples of a sound into those of a file, which may be of any format that SampleDecoder knows but
/// ADPCM. The rate and the channels stay.
class SampleEncoder {
public:
    /// With dither, what has more bits than the file becomes a little noise and no distortion.
    SampleEncoder(const platform::StreamDescription &sound, const platform::StreamDescription &file,
                  bool dithers);

    /// Takes interleaved frames, which it may change, and works on all cores. The answer holds until the next
    /// call, as long as the frames are there.
    std::span<const std::byte> encode(std::byte *frames, int64_t count);

private:
    /// What goes on from one block to the next in a stretch of each, and what its samples are on their way.
    struct Part {
        Quantisation quantisation;
        platform::AudioBlock floats = {}, integers = {};
    };
    void encode(Part &part, std::byte *frames, int64_t count, std::byte *to) const;

    platform::StreamDescription _sound, _file;
    platform::StreamDescription _linear; ///< of the file before a codec makes bytes of its samples
    bool _dithers;
    std::vector<Part> _parts;
    std::vector<std::byte> _encoded;
};
