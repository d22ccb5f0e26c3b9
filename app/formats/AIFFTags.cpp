#include "app/formats/AIFFTags.h"

#include "framework/base/CFile.h"
#include "framework/base/CIOHandle.h"
#include "framework/formats/MarkerColors.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/QMid3Converter.h"
#include "platform/base/FourChars.h"

#include <QtEndian>
#include <algorithm>
#include <limits>
#include <set>

using platform::fourChars;

namespace {

/// Identifies the editor's own data.
constexpr quint32 Signature = fourChars("VLII");

/// Chunks with texts that other programs write instead of a tag.
constexpr struct {
    quint32 chunk;
    const char *key;
} Texts[] = {{fourChars("NAME"), key::Title},
             {fourChars("AUTH"), key::Artist},
             {fourChars("(c) "), key::Copyright},
             {fourChars("ANNO"), key::Comment}};

/// Returns the metadata's key for a chunk with text, or null for other chunks.
const char *keyOf(quint32 id) {
    const auto text = std::ranges::find(Texts, id, [](const auto &entry) { return entry.chunk; });
    return text == std::end(Texts) ? nullptr : text->key;
}

/// Known layouts of channels, with their masks. A file either names a layout, or has a mask with a bit for
/// each speaker.
constexpr quint32 ByMask = 0x10000;
constexpr struct {
    quint32 layout, mask;
} Layouts[] = {{108 << 16 | 4, 0x33}, {113 << 16 | 3, 0x7}, {117 << 16 | 5, 0x37}, {121 << 16 | 6, 0x3F}};

/// Returns the contents of the open chunk.
QByteArray contentsOf(CStream &file, int64_t size) {
    constexpr int64_t LongestTag = 1 << 28; // no ID3 tag can be longer
    return file.ReadBytes(std::min(size, LongestTag));
}

/// Decodes a text without a known encoding: as UTF-8, or else as Mac OS Roman or Latin-1. Most names in Mac
/// OS Roman have codes that are no letters in Latin-1.
QString textIn(const QByteArray &chunk) {
    const QByteArray bytes(chunk.constData()); // ends at the first zero
    const bool isMacRoman =
        std::ranges::any_of(bytes, [](char byte) { return quint8(byte) >= 0x80 && quint8(byte) < 0xA0; });
    return platform::decodeText(bytes, platform::Encoding::Utf8)
        .value_or(isMacRoman ? CString(bytes).GetString() : QString::fromLatin1(bytes));
}

constexpr quint32 Instrument = fourChars("INST");
/// In the notes of a marker that begins or ends a loop: the marker's number.
constexpr char Number[] = "number";

/// Returns the numbers of the markers between which an instrument is looped.
std::set<quint16> loopMarkers(const QByteArray &instrument) {
    std::set<quint16> numbers;
    constexpr qsizetype Loops[] = {8, 14}; // each with a play mode, a beginning and an end
    for (const qsizetype loop : Loops)
        if (instrument.size() >= loop + 6 && qFromBigEndian<quint16>(instrument.constData() + loop) != 0)
            for (const qsizetype number : {loop + 2, loop + 4})
                numbers.insert(qFromBigEndian<quint16>(instrument.constData() + number));
    return numbers;
}

/// Calls a function for each entry of a list. Each entry belongs to the marker with the same index.
template <class Function>
void readList(CIOHandle &data, quint32 chunk, QMMarkerList::Markers &markers, const Function &function) {
    if (!data.OpenFirstChunk(chunk))
        return;
    quint16 count;
    data >> count;
    for (size_t i = 0; i < std::min<size_t>(count, markers.size()); i++)
        function(markers[i]);
    data.CloseChunk();
}

/// Reads colours and long names, which don't fit into the chunk of the markers.
void readOwnData(CStream &file, QMMarkerList::Markers &markers) {
    int64_t size = 0;
    for (file.RewindChunkList(); file.OpenNextChunk(fourChars("APPL"), &size); file.CloseChunk()) {
        quint32 signature;
        file >> signature;
        if (signature != Signature)
            continue;
        CIOHandle data(contentsOf(file, size - 4));
        readList(data, fourChars("mcol"), markers, [&](QMMarker &marker) {
            qint16 code;
            data >> code;
            marker.colorIndex = markerColorIndex(code);
        });
        readList(data, fourChars("mnam"), markers, [&](QMMarker &marker) {
            CString name;
            data >> name;
            marker.name = name.GetString();
        });
        file.CloseChunk();
        return;
    }
}

} // namespace

QMMarkerList::Markers readMarkerChunks(CStream &file, CStream::StringType names) {
    int64_t size = 0;
    const QByteArray instrument =
        file.OpenFirstChunk(Instrument, &size) ? contentsOf(file, size) : QByteArray();
    if (!file.OpenFirstChunk(fourChars("MARK"), &size))
        return {};
    CIOHandle chunk(contentsOf(file, size));
    chunk.SetStringType(names);
    file.CloseChunk();
    quint16 count, identifier;
    chunk >> count;
    QMMarkerList::Markers markers;
    const std::set<quint16> looped = loopMarkers(instrument);
    while (markers.size() < count && chunk.GetStreamLength() - chunk.GetMarker() >= 7) {
        quint32 position;
        CString name;
        chunk >> identifier >> position >> name;
        QMMarker marker = QMMarker::markerAt(position);
        marker.name = name.GetString();
        if (looped.contains(identifier))
            marker.notes[Number] = identifier;
        markers.push_back(marker);
    }
    readOwnData(file, markers);
    return markers;
}

ChunkRole roleOfAiffChunk(CFile &file, quint32 id) {
    switch (id) {
    case fourChars("SSND"):
        return ChunkRole::Layout;
    case fourChars("ID3 "):
        return ChunkRole::Tags;
    case fourChars("MARK"):
        return ChunkRole::Markers;
    case fourChars("COMM"):
    case fourChars("FVER"):
    case fourChars("CHAN"):
    case fourChars("trns"): // slices
        return ChunkRole::Sound;
    case fourChars("APPL"): {
        const int64_t start = file.GetMarker();
        quint32 signature;
        file >> signature;
        file.SetMarker(start);
        return signature == Signature ? ChunkRole::Markers : ChunkRole::Other;
    }
    }
    return keyOf(id) ? ChunkRole::Tags : ChunkRole::Other;
}

static void readKeptChunks(CFile &file, QVariantMap &metadata) {
    KeptChunks kept;
    int64_t size = 0, left = MostKeptBytes;
    file.RewindChunkList();
    while (const quint32 id = file.OpenChunk(&size)) {
        const ChunkRole role = roleOfAiffChunk(file, id);
        const bool isText = keyOf(id);
        if (isText && std::ranges::find(kept, id, &KeptChunk::id) == kept.end())
            kept.push_back({id, {}});
        else if ((isText || role == ChunkRole::Other) && (left -= size) >= 0)
            kept.push_back({id, contentsOf(file, size)});
        file.CloseChunk();
    }
    keepChunks(kept, metadata, KeptAiffChunks);
}

void writeKeptAiffChunks(CFile &file, const QVariantMap &metadata, ChunkRole role) {
    for (KeptChunk chunk : keptChunks(metadata, KeptAiffChunks)) {
        const char *key = keyOf(chunk.id);
        if ((role == ChunkRole::Tags) != (key != nullptr))
            continue;
        if (chunk.content.isNull())
            chunk.content = metadata[key].toString().toUtf8();
        if (!chunk.content.isEmpty())
            writeChunk(file, chunk);
    }
}

void readAiffTags(CFile &file, QVariantMap &metadata) {
    readKeptChunks(file, metadata);
    int64_t size = 0;
    for (const auto &[chunk, key] : Texts)
        if (file.OpenFirstChunk(chunk, &size))
            if (const QString text = textIn(contentsOf(file, size)); !text.isEmpty())
                metadata[key] = text;
    if (file.OpenFirstChunk(fourChars("ID3 "), &size))
        metadata.insert(QMid3Converter().tagsFromData(contentsOf(file, size)));
    const QMMarkerList::Markers markers = readMarkerChunks(file, CStream::PascalString);
    if (markers.empty() && metadata.contains(key::Markers))
        return;
    QMid3Converter::replaceMarkers(metadata, markers);
    metadata.remove(key::MarkerRate); // that is the unit of the tag's markers
}

void writeAiffMarkers(CFile &file, QMMarkerList::Markers markers, const QVariantMap &metadata) {
    if (markers.empty())
        return;
    markers.resize(std::min(markers.size(), MostAiffMarkers));
    const auto count = quint16(markers.size());
    file.StartWriteChunk(fourChars("MARK"));
    file << count;
    const KeptChunks kept = keptChunks(metadata, KeptAiffChunks);
    const auto instrument = std::ranges::find(kept, Instrument, &KeptChunk::id);
    std::set<quint16> taken = loopMarkers(instrument == kept.end() ? QByteArray() : instrument->content);
    for (const QMMarker &marker : markers)
        taken.insert(quint16(marker.notes[Number].toUInt()));
    quint16 next = 0;
    for (const QMMarker &marker : markers) {
        quint16 number = quint16(marker.notes[Number].toUInt());
        while (number == 0 || (!marker.notes.contains(Number) && taken.contains(number)))
            number = ++next;
        file << number << quint32(marker.position) << CString(marker.name);
    }
    file.FinishWriteChunk();

    file.StartWriteChunk(fourChars("APPL"));
    file << Signature;
    file.StartWriteChunk(fourChars("mcol"));
    file << count;
    for (const QMMarker &marker : markers)
        file << qint16(markerColorCode(marker.colorIndex));
    file.FinishWriteChunk();
    file.StartWriteChunk(fourChars("mnam"));
    file << count;
    file.SetStringType(CStream::CountedString);
    for (const QMMarker &marker : markers)
        file << CString(marker.name);
    file.SetStringType(CStream::PascalString);
    file.FinishWriteChunk();
    file.FinishWriteChunk();
}

std::optional<int64_t> openAiffSamples(CFile &file) {
    constexpr int64_t Header = 8;
    int64_t size = 0;
    if (!file.OpenFirstChunk(fourChars("SSND"), &size))
        return {};
    return size < Header ? file.GetStreamLength() - file.GetMarker() : size;
}

uint32_t readAiffSpeakers(CFile &file) {
    if (!file.OpenFirstChunk(fourChars("CHAN")))
        return 0;
    quint32 layout, mask;
    file >> layout >> mask;
    if (layout == ByMask)
        return mask;
    const auto known = std::ranges::find(Layouts, layout, [](const auto &entry) { return entry.layout; });
    return known == std::end(Layouts) ? 0 : known->mask;
}

void writeAiffSpeakers(CFile &file, uint32_t mask) {
    if (!mask)
        return;
    file.StartWriteChunk(fourChars("CHAN"));
    file << ByMask << mask << quint32(0); // the number of descriptions for other speakers
    file.FinishWriteChunk();
}
