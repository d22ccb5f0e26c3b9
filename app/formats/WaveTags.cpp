#include "app/formats/WaveTags.h"

#include "app/formats/WaveChunks.h"
#include "framework/base/CFile.h"
#include "framework/base/CIOHandle.h"
#include "framework/formats/MarkerColors.h"
#include "framework/formats/QMid3Converter.h"
#include "platform/base/FourChars.h"

#include <QHash>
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
    {fourChars("INAM"), "QMTitle"},       {fourChars("ISBJ"), "QMDescription"},
    {fourChars("IART"), "QMArtist"},      {fourChars("ICMT"), "QMComment"},
    {fourChars("ICOP"), "QMCopyright"},   {fourChars("ICRD"), "QMYear"},
    {fourChars("ITRK"), "QMTrack"},       {fourChars("GENR"), "QMGenre"},
    {fourChars("IALB"), "QMAlbum"},       {fourChars("ILYR"), "QMLyrics"},
    {fourChars("AART"), "QMAlbumArtist"}, {fourChars("IURL"), "QMPodcastURL"},
    {fourChars("ISRC"), "QMISRC"},
};
/// What other programs write.
constexpr Key OtherInfoKeys[] = {
    {fourChars("IGNR"), "QMGenre"},
    {fourChars("PODC"), "QMPodcastURL"},
    {fourChars("IPRD"), "QMAlbum"},
    {fourChars("IPRT"), "QMTrack"},
};

/// Some programs write names of chunks in small letters.
quint32 inCapitals(quint32 id) {
    for (int shift = 0; shift < 32; shift += 8) {
        const quint32 letter = id >> shift & 0xFF;
        if (letter >= 'a' && letter <= 'z')
            id -= quint32('a' - 'A') << shift;
    }
    return id;
}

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

/// Text without an encoding: that of this editor, or else of Windows.
QString textOf(QByteArray bytes) {
    bytes.truncate(qsizetype(qstrnlen(bytes.constData(), size_t(bytes.size()))));
    return platform::decodeText(bytes, platform::Encoding::Utf8)
        .value_or(CString(bytes, platform::Encoding::WindowsLatin1).GetString());
}

/// Calls a function with the name and the contents of each chunk in a list of that type.
template <class Function>
void readList(CFile &file, const WaveChunks &chunks, quint32 type, const Function &function) {
    for (const Chunk &chunk : chunks.chunks) {
        if (inCapitals(chunk.id) != fourChars("LIST") || chunk.size < 4)
            continue;
        CIOHandle list(contentsOf(file, chunk));
        quint32 listType;
        list >> listType;
        if (inCapitals(listType) != inCapitals(type))
            continue;
        prepare(list);
        list.OpenChunkList();
        int64_t size;
        while (const quint32 id = list.OpenChunk(&size)) {
            function(id, list.ReadBytes(size));
            list.CloseChunk();
        }
        return;
    }
}

void readInfo(CFile &file, const WaveChunks &chunks, QVariantMap &metadata) {
    readList(file, chunks, fourChars("INFO"), [&](quint32 id, const QByteArray &contents) {
        const char *key = keyOf(id);
        const QString text = textOf(contents);
        if (key && !text.isEmpty() && !metadata.contains(key))
            metadata[key] = text;
    });
}

void readMarkers(CFile &file, const WaveChunks &chunks, QVariantMap &metadata) {
    const std::optional<Chunk> cue = chunks.find(fourChars("cue "));
    if (!cue)
        return;
    QHash<quint32, QString> names;
    QHash<quint32, int> colors;
    readList(file, chunks, fourChars("adtl"), [&](quint32 id, const QByteArray &contents) {
        CIOHandle entry(contents);
        prepare(entry);
        quint32 point;
        entry >> point;
        if (inCapitals(id) == fourChars("LABL")) {
            names[point] = textOf(contents.mid(4));
        } else if (inCapitals(id) == fourChars("MCOL")) {
            qint16 code;
            entry >> code;
            colors[point] = markerColorIndex(code);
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
        markers.push_back({names.value(point, QMMarker::nameWithNumber(markers.size() + 1)), position,
                           colors.value(point)});
    }
    metadata["QMMarkerList"] = platform::archivedValue(std::make_shared<QMMarkerList>(markers));
    metadata.remove("QMOriginalSampleRate"); // by which those of a tag count
}

} // namespace

bool isWaveTag(quint32 id) {
    const quint32 name = inCapitals(id);
    return name == fourChars("CUE ") || name == fourChars("LIST") || name == fourChars("ID3 ");
}

void readWaveTags(CFile &file, const WaveChunks &chunks, QVariantMap &metadata) {
    for (const Chunk &chunk : chunks.chunks)
        if (inCapitals(chunk.id) == fourChars("ID3 "))
            metadata.insert(QMid3Converter().tagsFromData(contentsOf(file, chunk)));
    readMarkers(file, chunks, metadata);
    readInfo(file, chunks, metadata);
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
    number = 0;
    for (const QMMarker &marker : markers) {
        file.StartWriteChunk(fourChars("labl"));
        file << number << CString(marker.name);
        file.FinishWriteChunk();
        file.StartWriteChunk(fourChars("mcol"));
        file << number++ << qint16(markerColorCode(marker.colorIndex));
        file.FinishWriteChunk();
    }
    file.FinishWriteChunk();
}

void writeWaveInfo(CFile &file, const QVariantMap &metadata) {
    file.StartWriteChunk(fourChars("LIST"));
    file.WriteData("INFO", 4);
    for (const auto &[id, key] : InfoKeys) {
        const QString text = metadata[key].toString();
        if (text.isEmpty())
            continue;
        file.StartWriteChunk(id);
        file << CString(text);
        file.FinishWriteChunk();
    }
    file.FinishWriteChunk();
}
