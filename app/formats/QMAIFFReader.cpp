#include "app/formats/QMAIFFReader.h"

#include "app/formats/AIFFTags.h"
#include "app/formats/ExtendedNumber.h"
#include "app/formats/SampleDecoder.h"
#include "framework/base/CFile.h"
#include "framework/base/CIOHandle.h"
#include "framework/formats/QMid3Converter.h"
#include "platform/base/Errors.h"

#include <algorithm>

using platform::fourChars;
using platform::Result;
using platform::StreamDescription;

namespace {

/// A size in bytes that can't be trusted. Programs that write into a pipe don't know the final size, so they
/// write the largest possible number of whole frames, or more.
constexpr int64_t MostPromised = 0x7F00'0000;

/// The "COMM" chunk.
struct Format {
    int channels = 0, bits = 0;
    int64_t packets = 0; ///< 0 if it is unknown, because a recording was interrupted
    double rate = 0;
    quint32 compression = 0; ///< 0 in plain AIFF files
};

Format readFormat(CFile &file) {
    int64_t size = 0;
    if (!file.OpenFirstChunk(fourChars("COMM"), &size))
        return {};
    CIOHandle chunk(file.ReadBytes(std::min<int64_t>(size, 22)));
    qint16 channels, bits;
    quint32 packets, compression;
    ExtendedNumber rate{};
    chunk >> channels >> packets >> bits;
    chunk.ReadData(rate.data(), rate.size());
    chunk >> compression;
    return {channels, bits, packets, ConvertFromIeeeExtended(rate), compression};
}

constexpr uint32_t Integers = StreamDescription::SignedInteger, BigEndian = StreamDescription::BigEndian,
                   Floats = StreamDescription::Float | BigEndian;
/// The formats of uncompressed samples. If the name implies the bytes per sample, programs may write any
/// number of bits.
constexpr struct {
    quint32 compression;
    uint32_t flags;
    int bytes = 0;
} Linear[] = {{0, Integers | BigEndian},
              {fourChars("NONE"), Integers | BigEndian},
              {fourChars("CONV"), Integers | BigEndian},
              {fourChars("twos"), Integers | BigEndian},
              {fourChars("in24"), Integers | BigEndian, 3},
              {fourChars("in32"), Integers | BigEndian, 4},
              {fourChars("sowt"), Integers},
              {fourChars("42ni"), Integers, 3},
              {fourChars("23ni"), Integers, 4},
              {fourChars("raw "), 0},
              {fourChars("fl32"), Floats, 4},
              {fourChars("FL32"), Floats, 4},
              {fourChars("fl64"), Floats, 8},
              {fourChars("FL64"), Floats, 8}};

/// Returns an empty description if the format is invalid or not supported.
StreamDescription descriptionOf(const Format &format) {
    const int channels = format.channels;
    if (!isPossibleSound(format.rate, channels))
        return {};
    for (const auto &[compression, flags, fixedBytes] : Linear) {
        if (compression != format.compression)
            continue;
        const int bytes = fixedBytes ? fixedBytes : (std::clamp(format.bits, 1, 64) + 7) / 8;
        StreamDescription description = StreamDescription::interleaved(format.rate, channels, 8 * bytes);
        description.flags = StreamDescription::Packed | flags;
        return description;
    }
    switch (format.compression) {
    case fourChars("alaw"):
    case fourChars("ALAW"):
        return SampleDecoder::packets(SampleDecoder::ALaw, format.rate, channels, channels, 1);
    case fourChars("ulaw"):
    case fourChars("ULAW"):
        return SampleDecoder::packets(SampleDecoder::MuLaw, format.rate, channels, channels, 1);
    case SampleDecoder::AppleAdpcm:
        return SampleDecoder::packets(SampleDecoder::AppleAdpcm, format.rate, channels, 34 * channels, 64);
    }
    return {};
}

} // namespace

Result<PlainReader::Contents> QMAIFFReader::readHead(CFile &file, QVariantMap &metadata) {
    quint32 form, length, type;
    file >> form >> length >> type;
    file.OpenChunkList(); // up to the end of the file, even if its length says otherwise
    const Format format = readFormat(file);
    const bool isAiff = form == fourChars("FORM") && (type == fourChars("AIFF") || type == fourChars("AIFC"));
    const std::optional<int64_t> size = openAiffSamples(file);
    if (!isAiff || format.channels == 0 || !size)
        return platform::errorWithText(tr("This is not an AIFF file."));
    quint32 offset, blockSize;
    file >> offset >> blockSize;
    StoredSamples samples{descriptionOf(format), file.GetMarker() + offset, 0};
    if (samples.format.isEmpty() || !SampleDecoder::create(samples.format))
        return platform::errorWithText(tr("This kind of AIFF file cannot be read."));
    samples.packets = std::max<int64_t>(*size - 8 - offset, 0) / samples.format.bytesPerPacket;
    const bool isPromise = format.packets >= MostPromised / samples.format.bytesPerPacket;
    if (format.packets > samples.packets && !isPromise && samples.format.framesPerPacket == 1)
        notePartsMissing();
    if (format.packets > 0)
        samples.packets = std::min<int64_t>(samples.packets, format.packets);
    const int most = int(samples.format.bitsPerChannel);
    describeSamples(samples.format, format.bits > most - 8 && format.bits < most ? format.bits : most,
                    metadata);
    const uint32_t speakers = readAiffSpeakers(file);
    readAiffTags(file, metadata);
    QMid3Converter::moveMarkers(metadata, samples.format.rate);
    return Contents{samples,
                    speakers ? tracksForSpeakers(speakers, format.channels) : tracksInPairs(format.channels)};
}
