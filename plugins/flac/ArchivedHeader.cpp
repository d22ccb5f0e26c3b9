#include "plugins/flac/ArchivedHeader.h"

#include "framework/base/CIOHandle.h"
#include "framework/formats/KeptChunks.h"
#include "framework/formats/MetadataMarkers.h"
#include "platform/base/FourChars.h"
#include "plugins/flac/ArchivedMarkers.h"
#include "plugins/flac/FlacTags.h"

#include <QtEndian>
#include <algorithm>
#include <span>

namespace {

constexpr char Wave[] = "riff", Aiff[] = "aiff", DataChunk[] = "riffdata";
constexpr qsizetype NameAt = 4, ContentAt = 12;

/// Those without which there is no WAV file, and those that are read as tags from the file that comes back.
constexpr const char *Needed[] = {"RIFF", "RF64", "ds64", "fmt ", "data", "LIST", "id3 ", "ID3 "};
constexpr const char *OfSound[] = {"cue ", "smpl", "plst", "slnt", "strc", "fact", "PEAK",
                                   "levl", "JUNK", "PAD ", "FLLR", "MARK", "INST"};

bool isOneOf(const QByteArray &block, std::span<const char *const> names) {
    return std::ranges::any_of(names,
                               [name = block.mid(NameAt, 4)](const char *other) { return name == other; });
}

bool isOfSound(const QByteArray &block) {
    return (block.startsWith(Wave) || block.startsWith(Aiff)) &&
           (isOneOf(block, OfSound) || block.mid(ContentAt).startsWith("adtl"));
}

KeptChunk chunkIn(const QByteArray &block) {
    return {qFromBigEndian<quint32>(block.constData() + NameAt),
            block.mid(ContentAt, qFromLittleEndian<quint32>(block.constData() + NameAt + 4))};
}

QVariant blockOf(const KeptChunk &chunk) {
    CIOHandle block;
    block.SetChunkType(CStream::LittleEndianSizes);
    writeChunk(block, chunk);
    return Wave + block.GetDatas();
}

/// A WAV file without sound. Whoever makes a file of it puts in the right numbers.
QVariantList emptyWave() {
    const QByteArray sound = QByteArray::fromHex("0100010044ac00008858010002001000");
    return {QByteArray("riffRIFF\0\0\0\0WAVE", 16), blockOf({platform::fourChars("fmt "), sound}),
            blockOf({platform::fourChars("data"), ""})};
}

} // namespace

void readArchivedChunks(QVariantMap &metadata, double rate) {
    QVariantList others;
    KeptChunks chunks;
    for (const QVariant &application : metadata[ApplicationsKey].toList()) {
        const QByteArray block = application.toByteArray();
        if (!block.startsWith(Wave) || block.size() < ContentAt || isOneOf(block, Needed) || isOfSound(block))
            others += block;
        else
            chunks.push_back(chunkIn(block));
    }
    if (chunks.empty())
        return;
    metadata[ApplicationsKey] = others;
    keepChunks(chunks, metadata, KeptWaveChunks);
    const auto bext = std::ranges::find(chunks, platform::fourChars("bext"), &KeptChunk::id);
    if (bext != chunks.end())
        metadata[TimeReferenceKey] = double(timeReference(bext->content)) / rate;
}

QVariantList applicationsFor(const QVariantMap &metadata, double rate) {
    QVariantList blocks = metadata[ApplicationsKey].toList();
    blocks.removeIf([](const QVariant &block) {
        const QByteArray bytes = block.toByteArray();
        return bytes.size() < NameAt || isOfSound(bytes);
    });
    const KeptChunks chunks = keptChunksNow(metadata, rate);
    const auto isData = [](const QVariant &block) { return block.toByteArray().startsWith(DataChunk); };
    const QMMarkerList::Markers markers = markersIn(metadata);
    const auto hasNotes = [](const QMMarker &marker) {
        return marker.notes.contains("note") || marker.notes.contains("ltxt");
    };
    if ((!chunks.empty() || std::ranges::any_of(markers, hasNotes)) && std::ranges::none_of(blocks, isData))
        blocks += emptyWave();
    for (const KeptChunk &chunk : chunks)
        blocks.insert(std::ranges::find_if(blocks, isData), blockOf(chunk));
    return withArchivedMarkers(blocks, markers);
}
