#pragma once

#include "app/formats/ImaChannel.h"
#include "platform/audio/StreamDescription.h"

#include <vector>

/// Decodes ADPCM, in which four bits tell the difference between a sample and the value predicted from
/// earlier ones. SampleDecoder.h names the formats.
class AdpcmDecoder {
public:
    /// Returns false for other formats, and for packets of an impossible size.
    static bool knows(const platform::StreamDescription &format);

    explicit AdpcmDecoder(const platform::StreamDescription &format);

    /// Decodes a packet to interleaved frames. A damaged packet becomes silence.
    void decode(const std::byte *packet, float *to);

private:
    bool decodeIma(const std::byte *packet, float *to);
    bool decodeApple(const std::byte *packet, float *to);
    bool decodeMicrosoft(const std::byte *packet, float *to) const;

    platform::StreamDescription _format;
    std::vector<ImaChannel> _channels;
};
