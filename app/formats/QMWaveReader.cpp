#include "app/formats/QMWaveReader.h"

#include "app/formats/SampleDecoder.h"
#include "app/formats/WaveChunks.h"
#include "app/formats/WaveTags.h"
#include "framework/base/CFile.h"
#include "framework/base/CIOHandle.h"
#include "framework/formats/FileParts.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/QMid3Converter.h"
#include "framework/formats/SamplerLoops.h"
#include "framework/formats/Speakers.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "platform/base/Errors.h"
#include "platform/base/FourChars.h"

#include <algorithm>

using platform::fourChars;
using platform::Result;
using platform::StreamDescription;
using Chunk = WaveChunks::Chunk;

namespace {

/// The "fmt " chunk.
struct Format {
    int tag = 0, channels = 0, packetBytes = 0, bits = 0;
    double rate = 0;
    quint32 mask = 0;
};

enum Tag {
    Pcm = 1,
    MicrosoftAdpcm = 2,
    Float = 3,
    ALaw = 6,
    MuLaw = 7,
    ImaAdpcm = 0x11,
    Extensible = 0xFFFE
};

Format readFormat(const QByteArray &chunk) {
    CIOHandle stream(chunk);
    stream.SetNumberType(CStream::LittleEndian);
    quint16 tag, channels, packetBytes, bits, extension = 0, validBits;
    quint32 rate, bytesPerSecond;
    stream >> tag >> channels >> rate >> bytesPerSecond >> packetBytes >> bits;
    Format format{tag, channels, packetBytes, bits, double(rate)};
    if (tag == Extensible)
        stream >> extension;
    if (extension >= 22) {
        stream >> validBits >> format.mask >> tag;
        format.tag = tag;
    }
    return format;
}

/// Returns the format of linear PCM. The bits of a sample are the highest ones of its bytes.
StreamDescription linear(const Format &format) {
    int bytes = (std::max(format.bits, 8) + 7) / 8;
    if (format.packetBytes % format.channels == 0)
        bytes = std::max(bytes, format.packetBytes / format.channels);
    StreamDescription description = StreamDescription::interleaved(format.rate, format.channels, 8 * bytes);
    description.flags = StreamDescription::Packed;
    if (format.tag == Float)
        description.flags |= StreamDescription::Float;
    else if (bytes > 1)
        description.flags |= StreamDescription::SignedInteger;
    return description;
}

/// Returns the format of the samples, or nullopt if it isn't supported.
std::optional<StreamDescription> descriptionOf(const Format &format) {
    const int channels = format.channels;
    if (!isPossibleSound(format.rate, channels))
        return {};
    const auto packets = [&](uint32_t id, int bytes, int frames) {
        return SampleDecoder::packets(id, format.rate, channels, bytes, frames);
    };
    const int bytes = format.packetBytes;
    StreamDescription description;
    switch (format.tag) {
    case Pcm:
    case Float:
        description = linear(format);
        break;
    case ALaw:
        description = packets(SampleDecoder::ALaw, channels, 1);
        break;
    case MuLaw:
        description = packets(SampleDecoder::MuLaw, channels, 1);
        break;
    case ImaAdpcm:
        description =
            packets(SampleDecoder::ImaAdpcm, bytes, (bytes - 4 * channels) / (4 * channels) * 8 + 1);
        break;
    case MicrosoftAdpcm:
        description = packets(SampleDecoder::MicrosoftAdpcm, bytes, (bytes - 6 * channels) * 2 / channels);
        break;
    }
    if (description.bytesPerPacket == 0 || description.framesPerPacket == 0 ||
        !SampleDecoder::create(description))
        return {};
    return description;
}

} // namespace

Result<PlainReader::Contents> QMWaveReader::readHead(CFile &file, QVariantMap &metadata) {
    const std::optional<WaveChunks> chunks = WaveChunks::read(file);
    const auto find = [&](quint32 id) { return chunks ? chunks->find(id) : std::nullopt; };
    const std::optional<Chunk> formatChunk = find(fourChars("fmt ")), data = find(fourChars("data"));
    if (!formatChunk || !data)
        return platform::errorWithText(tr("This is not a WAV file that Velmora can read."));
    readWaveTags(file, *chunks, metadata);

    const Format format = readFormat(contentsOf(file, *formatChunk));
    const std::optional<StreamDescription> description = descriptionOf(format);
    if (!description) {
        noteOtherCodec();
        return platform::errorWithText(tr("This kind of WAV file cannot be read."));
    }
    if (chunks->missing >= description->bytesPerPacket)
        notePartsMissing();
    describeSamples(*description, format.bits, metadata);
    if (!description->isPcm() && description->framesPerPacket == 1)
        metadata["QMWaveCodecID"] = metadata[key::CodecId]; // used by the next save
    else if (!description->isPcm())
        notePart(metadata, FilePart::Encoding);
    if (const auto loops = find(fourChars("smpl")))
        readLoops(contentsOf(file, *loops), description->rate, metadata);
    if (const auto bext = find(fourChars("bext")))
        metadata[key::TimeReference] = double(timeReference(contentsOf(file, *bext))) / description->rate;
    QMid3Converter::moveMarkers(metadata, description->rate);
    return Contents{{*description, data->start, data->size / description->bytesPerPacket},
                    tracksForSpeakers(format.mask, format.channels)};
}

/// Reads the file with ffmpeg, which supports the codecs of phones and games.
std::optional<Result<QMWaveReader::Tracks>>
QMWaveReader::readWithOtherReader(const QString &path, QVariantMap &metadata, QMProcessing &task) {
    const auto format = QMSoundFormatManager::sharedInstance().formatForName("FFMpeg - WMA");
    if (!hasOtherCodec() || !format)
        return {};
    QVariantMap sound;
    const std::unique_ptr<QMSoundFormatReader> reader = format->reader();
    const Result<Tracks> tracks = reader->readSoundFromFile(path, sound, task);
    if (reader->missesParts())
        notePartsMissing();
    notePart(metadata, FilePart::Encoding);
    if (tracks)
        for (const char *fact : {key::Codec, key::BitDepth})
            metadata[fact] = sound[fact];
    return tracks;
}
