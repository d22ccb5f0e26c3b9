/*
 * Finds the way from the packets of a file to interleaved samples: a plain copy if the format
 * stays the same, a conversion for other linear PCM, a table for A-law and µ-law, and AdpcmDecoder
 * for the rest. `create` turns down formats that none of these handles, so `decode` has no case
 * for unknown ones.
 */
#include "app/formats/SampleDecoder.h"

#include "app/formats/SampleCodes.h"
#include "platform/audio/SampleConversion.h"

#include <algorithm>

using platform::AudioBuffers;
using platform::StreamDescription;

SampleDecoder::SampleDecoder(const StreamDescription &format) : _format(format), _adpcm(format) {}

StreamDescription SampleDecoder::packets(uint32_t format, double rate, int channels, int bytes, int frames) {
    StreamDescription description;
    description.rate = rate;
    description.formatId = format;
    description.bytesPerPacket = uint32_t(bytes);
    description.framesPerPacket = uint32_t(std::max(frames, 0));
    // If a packet has several frames, a single frame has no size of its own, so this is 0 and
    // offsets must be computed with bytesPerPacket.
    description.bytesPerFrame = frames == 1 ? uint32_t(bytes) : 0;
    description.channels = uint32_t(channels);
    return description;
}

std::optional<SampleDecoder> SampleDecoder::create(const StreamDescription &format) {
    if (format.formatId == ALaw || format.formatId == MuLaw || canConvertSamples(format) ||
        AdpcmDecoder::knows(format))
        return SampleDecoder(format);
    return {};
}

void SampleDecoder::decode(const std::byte *packets, int64_t count, int bits, std::byte *to) {
    const int channels = int(_format.channels);
    const auto wanted = StreamDescription::interleaved(_format.rate, channels, bits);
    // Codecs yield floats whatever `bits` says, so for them the target needs 4 bytes per sample.
    auto *floats = reinterpret_cast<float *>(to);
    if (_format == wanted) {
        std::copy_n(packets, count * wanted.bytesPerFrame, to);
    } else if (_format.isPcm()) {
        // The cast is safe, because the conversion only reads from its source.
        const AudioBuffers from(const_cast<std::byte *>(packets), count * _format.bytesPerFrame, channels);
        convertSamples(_format, from, wanted, {to, count * wanted.bytesPerFrame, channels}, count);
    } else if (_format.formatId == ALaw || _format.formatId == MuLaw) {
        decodeSamples(_format.formatId == ALaw ? SampleCode::ALaw : SampleCode::MuLaw, packets, floats,
                      count * channels);
    } else {
        // With 2 channels and 64 frames per packet, for example, packet 3 goes to float 3 * 64 * 2
        // = 384.
        for (int64_t i = 0; i < count; i++)
            _adpcm.decode(packets + i * _format.bytesPerPacket,
                          floats + i * _format.framesPerPacket * channels);
    }
}
