#include "app/formats/WaveTags.h"

#include "framework/base/CFile.h"
#include "framework/base/CIOHandle.h"
#include "framework/formats/FileParts.h"
#include "framework/formats/MarkerColors.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/QMid3Converter.h"
#include "platform/base/FourChars.h"

#include <QHash>
#include <QtEndian>
#include <algorithm>
#include <span>

using platform::fourChars;

using Chunk = WaveChunks::Chunk;

namespace {

struct Key {
    quint32 id;
    const char *key;
};
constexpr Key InfoKeys[] = {
    {fourChars("INAM"), key::Title},       {fourChars("ISBJ"), key::Description},
    {fourChars("IART"), key::Artist},      {fourChars("ICMT"), key::Comment},
    {fourChars("ICOP"), key::Copyright},   {fourChars("ICRD"), key::Year},
    {fourChars("ITRK"), key::Track},       {fourChars("GENR"), key::Genre},
    {fourChars("IALB"), key::Album},       {fourChars("ILYR"), key::Lyrics},
    {fourChars("AART"), key::AlbumArtist}, {fourChars("IURL"), key::PodcastUrl},
    {fourChars("ISRC"), key::Isrc},        {fourChars("IGNR"), key::Genre}, // most programs look
    {fourChars("IPRD"), key::Album},                                        // for these two
};
/// Keys that only other programs write.
constexpr Key OtherInfoKeys[] = {{fourChars("PODC"), key::PodcastUrl}, {fourChars("IPRT"), key::Track}};

const char *keyOf(quint32 id) {
    for (const auto keys : {std::span<const Key>(InfoKeys), std::span<const Key>(OtherInfoKeys)})
        if (const auto found = std::ranges::find(keys, inCapitals(id), &Key::id); found != keys.end())
            return found->key;
    return nullptr;
}

void prepare(CStream &stream) {
    stream.SetNumberType(CStream::LittleEndian);
    stream.SetChunkType(CStream::LittleEndianSizes);
    stream.SetStringType(CStream::PaddedString);
}

// Keys in the notes of a marker, for entries of other programs. The value is the entry's content after the
// number of the marker and, for a region, after its length.
constexpr char Note[] = "note", Region[] = "ltxt";

/// Decodes a text without a known encoding: as UTF-8, which the editor writes, or else as Windows text.
QString textOf(QByteArray bytes) {
    bytes.truncate(qsizetype(qstrnlen(bytes.constData(), size_t(bytes.size()))));
    return platform::decodeText(bytes, platform::Encoding::Utf8)
        .value_or(CString(bytes, platform::Encoding::WindowsLatin1).GetString());
}

/// Returns the type of a list, or 0 for other chunks.
quint32 listTypeOf(CFile &file, const Chunk &chunk) {
    if (inCapitals(chunk.id) != fourChars("LIST") || chunk.size < 4)
        return 0;
    quint32 type;
    file.SetMarker(chunk.start);
    file.SetNumberType(CStream::BigEndian);
    file >> type;
    file.SetNumberType(CStream::LittleEndian);
    return inCapitals(type);
}

/// Calls a function with the name and the contents of each chunk in the lists of that type.
template <class Function>
void readLists(CFile &file, const WaveChunks &chunks, quint32 type, const Function &function) {
    for (const Chunk &chunk : chunks.chunks) {
        if (listTypeOf(file, chunk) != type)
            continue;
        CIOHandle list(contentsOf(file, chunk).mid(4));
        prepare(list);
        int64_t size;
        while (const quint32 id = list.OpenChunk(&size)) {
            function(id, list.ReadBytes(size));
            list.CloseChunk();
        }
    }
}

void readInfo(CFile &file, const WaveChunks &chunks, QVariantMap &metadata) {
    KeptChunks kept;
    readLists(file, chunks, fourChars("INFO"), [&](quint32 id, const QByteArray &contents) {
        const char *key = keyOf(id);
        const QString text = textOf(contents);
        if (key && !text.isEmpty() && !metadata.contains(key))
            metadata[key] = text;
        if (std::ranges::find(InfoKeys, id, &Key::id) == std::end(InfoKeys))
            kept.push_back({id, key ? QByteArray() : contents});
    });
    keepChunks(kept, metadata, KeptWaveInfo);
}

/// Returns whether the chunk tells a sampler how to play the sound.
bool tellsHowToPlay(quint32 id) {
    return inCapitals(id) == fourChars("PLST") || inCapitals(id) == fourChars("STRC");
}

void readOthers(CFile &file, const WaveChunks &chunks, QVariantMap &metadata) {
    KeptChunks kept;
    int64_t left = MostKeptBytes;
    for (const Chunk &chunk : chunks.chunks) {
        if (tellsHowToPlay(chunk.id))
            notePart(metadata, FilePart::Loops);
        if (roleOf(file, chunk) != ChunkRole::Other)
            continue;
        if ((left -= chunk.size) >= 0)
            kept.push_back({chunk.id, contentsOf(file, chunk)});
        else
            notePart(metadata, FilePart::OtherChunks);
    }
    keepChunks(kept, metadata, KeptWaveChunks);
}

void readMarkers(CFile &file, const WaveChunks &chunks, QVariantMap &metadata) {
    const std::optional<Chunk> cue = chunks.find(fourChars("cue "));
    if (!cue)
        return;
    QHash<quint32, QString> names;
    QHash<quint32, QMMarker> said;
    readLists(file, chunks, fourChars("ADTL"), [&](quint32 id, const QByteArray &contents) {
        CIOHandle entry(contents);
        prepare(entry);
        quint32 point;
        entry >> point;
        if (inCapitals(id) == fourChars("LABL")) {
            names[point] = textOf(contents.mid(4));
        } else if (inCapitals(id) == fourChars("MCOL")) {
            qint16 code;
            entry >> code;
            said[point].colorIndex = markerColorIndex(code);
        } else if (inCapitals(id) == fourChars("NOTE")) {
            said[point].notes[Note] = contents.mid(4);
        } else if (inCapitals(id) == fourChars("LTXT")) {
            quint32 length;
            entry >> length;
            said[point].length = length;
            said[point].notes[Region] = contents.mid(8);
        }
    });

    CIOHandle points(contentsOf(file, *cue));
    prepare(points);
    quint32 count;
    points >> count;
    QMMarkerList::Markers markers;
    while (markers.size() < count && points.GetStreamLength() - points.GetMarker() >= 24) {
        quint32 point, position;
        points >> point;
        points.SetMarker(16, CStream::Relative);
        points >> position;
        QMMarker marker = said.value(point);
        marker.name = names.value(point, QMMarker::nameWithNumber(markers.size() + 1));
        marker.position = position;
        markers.push_back(marker);
    }
    QMid3Converter::replaceMarkers(metadata, std::move(markers));
    metadata.remove(key::MarkerRate); // that is the unit of a tag's markers
}

} // namespace

ChunkRole roleOf(CFile &file, const Chunk &chunk) {
    return roleOfWaveChunk(chunk.id, listTypeOf(file, chunk));
}

void readWaveTags(CFile &file, const WaveChunks &chunks, QVariantMap &metadata) {
    for (const Chunk &chunk : chunks.chunks)
        if (inCapitals(chunk.id) == fourChars("ID3 ")) {
            metadata.insert(QMid3Converter().tagsFromData(contentsOf(file, chunk)));
            if (chunk.start < chunks.formEnd)
                metadata[TagInForm] = qint64(chunk.id);
        }
    readMarkers(file, chunks, metadata);
    readInfo(file, chunks, metadata);
    readOthers(file, chunks, metadata);
    noteTexts(metadata);
}

static void writeNotes(CFile &file, quint32 number, const QMMarker &marker) {
    if (const QByteArray note = marker.notes[Note].toByteArray(); !note.isEmpty()) {
        file.StartWriteChunk(fourChars("note"));
        file << number;
        file.WriteData(note.constData(), note.size());
        file.FinishWriteChunk();
    }
    if (const QByteArray region = marker.notes[Region].toByteArray(); !region.isEmpty()) {
        file.StartWriteChunk(fourChars("ltxt"));
        file << number << quint32(std::clamp<int64_t>(marker.length, 0, UINT32_MAX));
        file.WriteData(region.constData(), region.size());
        file.FinishWriteChunk();
    }
}

void writeWaveMarkers(CFile &file, const QMMarkerList::Markers &markers) {
    if (markers.empty())
        return;
    file.StartWriteChunk(fourChars("cue "));
    file << quint32(markers.size());
    quint32 number = 0;
    for (const QMMarker &marker : markers) {
        const auto position = quint32(marker.position);
        file << number++ << position;
        file.WriteData("data", 4);
        file << quint32(0) << quint32(0) << position;
    }
    file.FinishWriteChunk();

    file.StartWriteChunk(fourChars("LIST"));
    file.WriteData("adtl", 4);
    const auto writeEntries = [&](quint32 id, const auto &write) {
        for (quint32 number = 0; number < markers.size(); number++) {
            file.StartWriteChunk(id);
            file << number;
            write(markers[number]);
            file.FinishWriteChunk();
        }
    };
    // Writes the labels first, because some players stop at the first unknown entry.
    writeEntries(fourChars("labl"), [&](const QMMarker &marker) { file << CString(marker.name); });
    for (quint32 number = 0; number < markers.size(); number++)
        writeNotes(file, number, markers[number]);
    writeEntries(fourChars("mcol"),
                 [&](const QMMarker &marker) { file << qint16(markerColorCode(marker.colorIndex)); });
    file.FinishWriteChunk();
}

void writeWaveInfo(CFile &file, const QVariantMap &metadata) {
    const auto writeText = [&](quint32 id, const char *key) {
        const QString text = metadata[key].toString();
        if (text.isEmpty())
            return;
        file.StartWriteChunk(id);
        file << CString(text);
        file.FinishWriteChunk();
    };
    file.StartWriteChunk(fourChars("LIST"));
    file.WriteData("INFO", 4);
    for (const auto &[id, key] : InfoKeys)
        writeText(id, key);
    for (const KeptChunk &entry : keptChunks(metadata, KeptWaveInfo)) {
        if (const char *key = keyOf(entry.id))
            writeText(entry.id, key);
        else
            writeChunk(file, entry);
    }
    file.FinishWriteChunk();
}

void writeKeptWaveChunks(CFile &file, const QVariantMap &metadata, double rate) {
    for (const KeptChunk &chunk : keptChunksNow(metadata, rate))
        writeChunk(file, chunk);
}
