#include "app/formats/QMAIFFReader.h"

#include "app/formats/AIFFTags.h"
#include "app/formats/ExtendedNumber.h"
#include "app/formats/SampleDecoder.h"
#include "app/formats/StoredSamples.h"
#include "framework/base/CFile.h"
#include "framework/base/CIOHandle.h"
#include "platform/audio/AudioBuffers.h"
#include "platform/base/Errors.h"

#include <algorithm>

using platform::fourChars;
using platform::Result;
using platform::StreamDescription;

namespace {

/// The "COMM" chunk.
struct Format {
    int channels = 0, bits = 0;
    qint64 packets = 0; ///< 0: not known, for a recording that was interrupted
    double rate = 0;
    quint32 compression = 0; ///< 0 in plain AIFF files
};

Format readFormat(CFile &file) {
    qint64 size = 0;
    if (!file.OpenFirstChunk(fourChars("COMM"), &size))
        return {};
    CIOHandle chunk(file.ReadBytes(std::min<qint64>(size, 22)));
    qint16 channels, bits;
    quint32 packets, compression;
    ExtendedNumber rate{};
    chunk >> channels >> packets >> bits;
    chunk.ReadData(rate.data(), rate.size());
    chunk >> compression;
    return {channels, bits, packets, ConvertFromIeeeExtended(rate), compression};
}

StreamDescription linear(const Format &format, uint32_t flags) {
    const int bytes = (std::clamp(format.bits, 1, 64) + 7) / 8;
    StreamDescription description = StreamDescription::interleaved(format.rate, format.channels, 8 * bytes);
    description.flags = StreamDescription::Packed | flags;
    return description;
}

/// None: nobody here can read such samples.
std::optional<StreamDescription> descriptionOf(const Format &format) {
    const int channels = format.channels;
    const bool possible =
        channels >= 1 && channels <= platform::AudioBuffers::Most && format.rate >= 1 && format.rate < 1e9;
    if (!possible)
        return {};
    StreamDescription description;
    switch (format.compression) {
    case 0:
    case fourChars("NONE"):
    case fourChars("CONV"):
    case fourChars("twos"):
    case fourChars("in24"):
    case fourChars("in32"):
        description = linear(format, StreamDescription::SignedInteger | StreamDescription::BigEndian);
        break;
    case fourChars("sowt"):
    case fourChars("42ni"):
    case fourChars("23ni"):
        description = linear(format, StreamDescription::SignedInteger);
        break;
    case fourChars("raw "):
        description = linear(format, 0);
        break;
    case fourChars("fl32"):
    case fourChars("FL32"):
    case fourChars("fl64"):
    case fourChars("FL64"):
        description = linear(format, StreamDescription::Float | StreamDescription::BigEndian);
        break;
    case fourChars("alaw"):
    case fourChars("ALAW"):
        description = SampleDecoder::packets(SampleDecoder::ALaw, format.rate, channels, channels, 1);
        break;
    case fourChars("ulaw"):
    case fourChars("ULAW"):
        description = SampleDecoder::packets(SampleDecoder::MuLaw, format.rate, channels, channels, 1);
        break;
    case fourChars("ima4"):
        description =
            SampleDecoder::packets(SampleDecoder::AppleAdpcm, format.rate, channels, 34 * channels, 64);
        break;
    }
    if (description.isEmpty() || !SampleDecoder::create(description))
        return {};
    return description;
}

} // namespace

Result<QMSoundFormatReader::Tracks>
QMAIFFReader::readSoundFromFile(const QString &path, QVariantMap &metadata, QMProcessing &task) {
    CFile file(CFileRec(path), CFile::ReadOnly);
    if (!file.IsValid())
        return platform::errorWithCode(file.LastError());
    quint32 form, length, type;
    file >> form >> length >> type;
    file.OpenChunkList(); // up to the end of the file, whatever the length says
    const Format format = readFormat(file);
    qint64 size = 0;
    const bool isAiff = form == fourChars("FORM") && (type == fourChars("AIFF") || type == fourChars("AIFC"));
    if (!isAiff || format.channels == 0 || !file.OpenFirstChunk(fourChars("SSND"), &size))
        return platform::errorWithText(tr("This is not an AIFF file."));
    quint32 offset, blockSize;
    file >> offset >> blockSize;
    StoredSamples samples{{}, file.GetMarker() + offset, 0};
    size = std::max<qint64>(size - 8 - offset, 0);

    const std::optional<StreamDescription> description = descriptionOf(format);
    if (!description)
        return platform::errorWithText(tr("This kind of AIFF file cannot be read."));
    samples.format = *description;
    samples.packets = size / description->bytesPerPacket;
    if (format.packets > 0)
        samples.packets = std::min<int64_t>(samples.packets, format.packets);
    describeSamples(*description, format.bits, metadata);
    const uint32_t speakers = readAiffSpeakers(file);
    readAiffTags(file, metadata);
    file.LastError(); // tags that are cut off don't matter

    return readTracks(
        file, samples,
        speakers ? tracksForSpeakers(speakers, format.channels) : tracksInPairs(format.channels), task);
}
