#include "framework/formats/KeptChunks.h"

#include "framework/base/CStream.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/QMid3Converter.h"
#include "framework/formats/SameSound.h"
#include "framework/formats/SamplerLoops.h"
#include "platform/base/FourChars.h"
#include "platform/system/Files.h"

#include <QRegularExpression>
#include <QtEndian>
#include <algorithm>
#include <cmath>

using platform::fourChars;

quint32 inCapitals(quint32 id) {
    for (int shift = 0; shift < 32; shift += 8) {
        const quint32 letter = id >> shift & 0xFF;
        if (letter >= 'a' && letter <= 'z')
            id -= quint32('a' - 'A') << shift;
    }
    return id;
}

ChunkRole roleOfWaveChunk(quint32 id, quint32 listType) {
    switch (inCapitals(id)) {
    case fourChars("DATA"):
    case fourChars("DS64"):
    case fourChars("JUNK"):
        return ChunkRole::Layout;
    case fourChars("ID3 "):
        return ChunkRole::Tags;
    case fourChars("CUE "):
        return ChunkRole::Markers;
    case fourChars("FMT "):
    case fourChars("FACT"):
    case fourChars("PEAK"):
    case fourChars("LEVL"): // peaks for a waveform
    case fourChars("SMPL"): // loops
    case fourChars("PLST"): // parts to be played
    case fourChars("SLNT"):
    case fourChars("STRC"): // slices
    case fourChars("PAD "):
    case fourChars("FLLR"):
        return ChunkRole::Sound;
    }
    const quint32 type = inCapitals(listType);
    return type == fourChars("INFO")   ? ChunkRole::Tags
           : type == fourChars("ADTL") ? ChunkRole::Markers
                                       : ChunkRole::Other;
}

KeptChunks keptChunks(const QVariantMap &metadata, const char *key) {
    KeptChunks chunks;
    for (const QVariant &value : metadata[key].toList()) {
        const QVariantMap chunk = value.toMap();
        chunks.push_back({chunk["id"].toUInt(), chunk["content"].toByteArray()});
    }
    return chunks;
}

void keepChunks(const KeptChunks &chunks, QVariantMap &metadata, const char *key) {
    QVariantList list;
    for (const auto &[id, content] : chunks) {
        QVariantMap chunk = {{"id", qint64(id)}};
        if (!content.isNull())
            chunk["content"] = content;
        list.push_back(chunk);
    }
    if (!list.empty())
        metadata[key] = list;
}

void writeChunk(CStream &file, const KeptChunk &chunk) {
    file.StartWriteChunk(chunk.id);
    file.WriteData(chunk.content.constData(), chunk.content.size());
    file.FinishWriteChunk();
}

// The positions of the fields.

static constexpr qsizetype TimeReference = 338, BextVersion = 346, Loudness = 412, LoudnessEnd = 422;
static constexpr qsizetype CartTimers = 684, CartTimersEnd = 748;
static constexpr quint16 NotMeasured = 0x7FFF;

quint64 timeReference(const QByteArray &bext) {
    return bext.size() < BextVersion ? 0 : qFromLittleEndian<quint64>(bext.constData() + TimeReference);
}

static void forgetLoudness(QByteArray &bext) {
    if (bext.size() >= LoudnessEnd && qFromLittleEndian<quint16>(bext.constData() + BextVersion) >= 2)
        for (qsizetype field = Loudness; field < LoudnessEnd; field += 2)
            qToLittleEndian(NotMeasured, bext.data() + field);
}

static void updateIxml(QByteArray &xml, quint64 start) {
    const std::pair<const char *, quint32> numbers[] = {
        {"BWF_TIME_REFERENCE_HIGH", quint32(start >> 32)},
        {"BWF_TIME_REFERENCE_LOW", quint32(start)},
        {"TIMESTAMP_SAMPLES_SINCE_MIDNIGHT_HI", quint32(start >> 32)},
        {"TIMESTAMP_SAMPLES_SINCE_MIDNIGHT_LO", quint32(start)}};
    QString text = QString::fromLatin1(xml); // keeps every byte unchanged
    for (const auto &[name, number] : numbers)
        text.replace(QRegularExpression(QString("(?<=<%1>)[^<]*").arg(name)), QString::number(number));
    xml = text.toLatin1();
}

/// Sets the time at which the sound begins, in frames after midnight, in "bext" and "iXML".
static void setStart(KeptChunk &chunk, quint64 start) {
    if (chunk.id == fourChars("bext") && chunk.content.size() >= BextVersion)
        qToLittleEndian(start, chunk.content.data() + TimeReference);
    else if (chunk.id == fourChars("iXML"))
        updateIxml(chunk.content, start);
}

/// "bext" and "cart" contain the loudness of the sound, and positions in it. These are cleared after an edit.
static void forgetSound(KeptChunk &chunk) {
    if (chunk.id == fourChars("bext"))
        forgetLoudness(chunk.content);
    else if (chunk.id == fourChars("cart") && chunk.content.size() >= CartTimersEnd)
        std::fill(chunk.content.begin() + CartTimers, chunk.content.begin() + CartTimersEnd, '\0');
}

void noteTexts(QVariantMap &metadata) {
    QVariantMap texts;
    for (const QString &key : QMid3Converter::textKeys())
        if (const QString text = metadata.value(key).toString(); !text.isEmpty())
            texts[key] = text;
    metadata[TextsOfFile] = texts;
}

/// Returns what the metadata says now in the place of a text that the file had, of which a chunk has as many
/// bytes as it has room for. Returns nothing where a key still has the text, or none had it.
static std::optional<QString> newTextFor(const QString &text, qsizetype room, const QVariantMap &metadata) {
    std::optional<QString> found;
    for (const auto &[key, old] : metadata[TextsOfFile].toMap().asKeyValueRange()) {
        if (platform::beginningOfName(old.toString(), room) != text)
            continue;
        if (metadata[key] == old)
            return {};
        found = platform::beginningOfName(metadata[key].toString(), room);
    }
    return found;
}

static void updateField(QByteArray &chunk, qsizetype start, qsizetype size, const QVariantMap &metadata) {
    const QByteArray field = chunk.mid(start, size);
    const QByteArray text = field.left(qsizetype(qstrnlen(field.constData(), size_t(field.size()))));
    if (const auto now = newTextFor(QString::fromUtf8(text).trimmed(), size, metadata))
        chunk.replace(start, size, now->toUtf8().leftJustified(size, '\0'));
}

static void updateElement(QByteArray &xml, const QByteArray &name, const QVariantMap &metadata) {
    const QByteArray tag = '<' + name + '>';
    const qsizetype start = xml.indexOf(tag) + tag.size(), end = xml.indexOf("</" + name + '>', start);
    if (start < tag.size() || end < 0)
        return;
    QString text = QString::fromUtf8(xml.mid(start, end - start));
    text.replace("&lt;", "<").replace("&gt;", ">").replace("&quot;", "\"").replace("&amp;", "&");
    if (const auto now = newTextFor(text, MostKeptBytes, metadata))
        xml.replace(start, end - start, now->toHtmlEscaped().toUtf8());
}

void updateTexts(KeptChunk &chunk, const QVariantMap &metadata) {
    constexpr struct {
        quint32 id;
        qsizetype start, size;
    } Fields[] = {{fourChars("bext"), 0, 256},  // description
                  {fourChars("bext"), 256, 32}, // originator
                  {fourChars("cart"), 4, 64},   // title
                  {fourChars("cart"), 68, 64}}; // artist
    for (const auto &[id, start, size] : Fields)
        if (chunk.id == id && chunk.content.size() >= start + size)
            updateField(chunk.content, start, size, metadata);
    if (chunk.id == fourChars("iXML"))
        for (const char *name : {"BWF_DESCRIPTION", "BWF_ORIGINATOR", "NOTE"})
            updateElement(chunk.content, name, metadata);
}

KeptChunks keptChunksNow(const QVariantMap &metadata, double rate) {
    std::optional<quint64> start;
    if (metadata.contains(key::TimeReference))
        start = quint64(std::llround(std::max(metadata[key::TimeReference].toDouble(), 0.0) * rate));
    KeptChunks chunks = keptChunks(metadata, KeptWaveChunks);
    for (KeptChunk &chunk : chunks) {
        updateTexts(chunk, metadata);
        if (start)
            setStart(chunk, *start);
        if (!metadata[SameSound].toBool())
            forgetSound(chunk);
    }
    if (const auto loops = loopsFor(metadata, rate))
        chunks.push_back(*loops);
    return chunks;
}
