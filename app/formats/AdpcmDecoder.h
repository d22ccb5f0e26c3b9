#pragma once

#include "app/formats/ImaChannel.h"
#include "platform/audio/StreamDescription.h"

#include <vector>

/// Decodes ADPCM: four bits tell how far a sample lies from where the ones before it lead. SampleDecoder.h
/// names the formats.
class AdpcmDecoder {
public:
    /// No: another format, or one with packets that can't be.
    static bool knows(const platform::StreamDescription &format);

    explicit AdpcmDecoder(const platform::StreamDescription &format);

    /// A packet to interleaved frames. A damaged one becomes silence.
    void decode(const std::byte *packet, float *to);

private:
    bool decodeIma(const std::byte *packet, float *to);
    bool decodeApple(const std::byte *packet, float *to);
    bool decodeMicrosoft(const std::byte *packet, float *to) const;

    platform::StreamDescription _format;
    std::vector<ImaChannel> _channels;
};
