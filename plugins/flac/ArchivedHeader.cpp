#include "plugins/flac/ArchivedHeader.h"

#include "framework/base/CIOHandle.h"
#include "framework/formats/KeptChunks.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/SamplerLoops.h"
#include "platform/base/FourChars.h"
#include "plugins/flac/ArchivedTags.h"
#include "plugins/flac/FlacTags.h"

#include <QtEndian>
#include <algorithm>

namespace {

constexpr char Wave[] = "riff", DataChunk[] = "riffdata";
constexpr qsizetype NameAt = 4, ContentAt = 12;

/// The chunks that every WAV file needs.
constexpr const char *Needed[] = {"RIFF", "RF64", "ds64", "fmt ", "data"};

/// Returns the role of a block. Blocks with the role Layout are always kept.
ChunkRole roleOf(const QByteArray &block) {
    const QByteArray name = block.mid(NameAt, 4);
    const bool isNeeded = std::ranges::any_of(Needed, [&](const char *needed) { return name == needed; });
    if (!block.startsWith(Wave) || block.size() < ContentAt || isNeeded)
        return ChunkRole::Layout;
    const auto type =
        block.size() < ContentAt + 4 ? 0 : qFromBigEndian<quint32>(block.constData() + ContentAt);
    const ChunkRole role = roleOfWaveChunk(qFromBigEndian<quint32>(block.constData() + NameAt), type);
    return role == ChunkRole::Layout ? ChunkRole::Sound : role; // such as "JUNK"
}

bool isOfSound(const QByteArray &block) {
    return roleOf(block) == ChunkRole::Sound || roleOf(block) == ChunkRole::Markers;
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

/// Returns the blocks of a WAV file without sound. ArchivedSound.h makes them fit the sound.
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
        if (roleOf(block) == ChunkRole::Sound && chunkIn(block).id == platform::fourChars("smpl"))
            readLoops(chunkIn(block).content, rate, metadata);
        if (roleOf(block) != ChunkRole::Other)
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
        metadata[key::TimeReference] = double(timeReference(bext->content)) / rate;
}

QVariantList applicationsWithTexts(QVariantList applications, const QVariantMap &metadata) {
    for (QVariant &application : applications) {
        if (roleOf(application.toByteArray()) != ChunkRole::Other)
            continue;
        KeptChunk chunk = chunkIn(application.toByteArray());
        const QByteArray before = chunk.content;
        updateTexts(chunk, metadata);
        if (chunk.content != before)
            application = blockOf(chunk);
    }
    return withArchivedTexts(applications, metadata);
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
    if (metadata.contains(TextsOfFile))
        blocks = withArchivedTexts(blocks, metadata);
    return withArchivedMarkers(blocks, markers);
}
