/// The tags of Core Audio files, in separate chunks: texts, markers, and an ID3 tag with everything else.

#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/OtherTags.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/formats/QMid3Converter.h"
#include "framework/services/QMProcessing.h"
#include "plugins/ffmpeg/CafFile.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>

using platform::fourChars;
using platform::Result;

namespace {

/// Keys of the metadata for texts without a key of their own, and for chunks of other programs, which are
/// also written into new files.
constexpr char KeptTexts[] = "QMCafTexts", KeptChunks[] = "QMCafChunks";
constexpr int64_t MostKeptBytes = 16 << 20;

constexpr quint32 Info = fourChars("info"), MarkerChunk = fourChars("mark"), Names = fourChars("strg"),
                  Colors = fourChars("CLST"), Id3 = fourChars("ID3 ");
constexpr quint32 Tags[] = {Info, MarkerChunk, Names, Colors, Id3};
/// Chunks that are only valid for the unchanged sound.
constexpr quint32 Sound[] = {fourChars("desc"), fourChars("data"), fourChars("pakt"), fourChars("kuki"),
                             fourChars("chan"), fourChars("free"), fourChars("ovvw"), fourChars("peak"),
                             fourChars("edct"), fourChars("regn"), fourChars("inst")};

template <size_t Count> bool isIn(const quint32 (&list)[Count], quint32 id) {
    return std::ranges::find(list, id) != std::end(list);
}

constexpr struct {
    const char *key, *name;
} KnownTexts[] = {{key::Album, "album"},         {key::Artist, "artist"},     {key::Beats, "tempo"},
                  {key::Comment, "comments"},    {key::Composer, "composer"}, {key::Conductor, "conductor"},
                  {key::Copyright, "copyright"}, {key::Genre, "genre"},       {key::Title, "title"},
                  {key::Track, "track number"},  {key::Year, "year"}};
constexpr char Encoder[] = "encoding application", NominalRate[] = "nominal bit rate";

/// Returns whether a text is only valid for one encoding of the sound.
bool isAboutSound(const QString &name) {
    return name.contains("encod") || name.startsWith("channel ") ||
           QStringList{NominalRate, "approximate duration in seconds"}.contains(name);
}

// Reading

void readTexts(CFile &file, QVariantMap &metadata) {
    int64_t size = 0;
    if (!file.OpenFirstChunk(Info, &size))
        return;
    quint32 count;
    file >> count;
    QVariantMap others;
    constexpr int64_t LeastBytes = 2; // two empty texts
    CString name, text;
    for (int64_t left = std::min<int64_t>(count, size / LeastBytes); left > 0 && file.LastError() == 0;
         left--) {
        file >> name >> text;
        const auto known = std::ranges::find_if(
            KnownTexts, [&](const auto &entry) { return name.GetString() == entry.name; });
        if (known != std::end(KnownTexts))
            metadata[known->key] = text.GetString();
        else if (!name.GetString().isEmpty())
            others[name.GetString()] = text.GetString();
    }
    metadata[KeptTexts] = others;
    for (const auto &[called, value] : others.asKeyValueRange())
        if (!isProbedTag(called) && !isAboutSound(called))
            setOwnText(metadata, called == "disc" ? "DISCNUMBER" : called, {value.toString()});
}

std::map<quint32, QString> readNames(CFile &file) {
    std::map<quint32, QString> names;
    int64_t size = 0;
    if (!file.OpenFirstChunk(Names, &size))
        return names;
    quint32 count;
    file >> count;
    std::vector<quint32> identifiers(size_t(std::min<int64_t>(count, size / 12)));
    for (quint32 &identifier : identifiers) {
        qint64 offset;
        file >> identifier >> offset;
    }
    for (const quint32 identifier : identifiers) {
        CString name;
        file >> name;
        names[identifier] = name.GetString();
    }
    return names;
}

std::vector<int> readColors(CFile &file) {
    int64_t size = 0;
    if (!file.OpenFirstChunk(Colors, &size))
        return {};
    quint32 count;
    file >> count;
    std::vector<int> colors(size_t(std::min<int64_t>(count, size / 2)));
    file.SetNumberType(CStream::LittleEndian);
    for (int &color : colors) {
        quint16 index;
        file >> index;
        color = index < QMMarker::Colors ? index : 0;
    }
    file.SetNumberType(CStream::BigEndian);
    return colors;
}

QMMarkerList::Markers readMarkers(CFile &file) {
    const std::map<quint32, QString> names = readNames(file);
    const std::vector<int> colors = readColors(file);
    int64_t size = 0;
    if (!file.OpenFirstChunk(MarkerChunk, &size))
        return {};
    quint32 timeType, count;
    file >> timeType >> count;
    count = quint32(std::min<int64_t>(count, size / 28));
    QMMarkerList::Markers markers;
    for (quint32 i = 0; i < count; i++) {
        quint32 type, identifier, channel;
        quint64 time;
        double position;
        file >> type >> position >> identifier >> time >> channel;
        if (const auto name = names.find(identifier); name != names.end() && std::abs(position) < 1e15)
            markers.push_back({name->second, int64_t(position), colors.size() >= count ? colors[i] : 0});
    }
    return markers;
}

QVariantList readOtherChunks(CFile &file) {
    QVariantList chunks;
    int64_t size = 0, left = MostKeptBytes;
    for (file.RewindChunkList(); const quint32 id = file.OpenChunk(&size); file.CloseChunk())
        if (!isIn(Tags, id) && !isIn(Sound, id) && (left -= size) >= 0)
            chunks += QVariantMap{{"id", qint64(id)}, {"content", file.ReadBytes(size)}};
    return chunks;
}

double readRate(CFile &file) {
    double rate = 0;
    if (file.OpenFirstChunk(fourChars("desc")))
        file >> rate;
    return std::isfinite(rate) ? std::clamp(rate, 1.0, 1e9) : 1;
}

Extent readExtent(CFile &file) {
    if (!file.OpenFirstChunk(fourChars("pakt")))
        return {};
    qint64 packets, frames;
    qint32 first;
    file >> packets >> frames >> first;
    return frames > 0 ? Extent{std::max(first, 0), frames} : Extent();
}

/// Returns whether the file ends before its sound.
bool isCutOff(CFile &file) {
    int64_t there = 0;
    if (!file.OpenFirstChunk(fourChars("data"), &there))
        return false;
    qint64 stated;
    file.SetMarker(-int64_t(sizeof stated), CStream::Relative);
    file >> stated;
    return stated > there;
}

// Writing

void writeTexts(CFile &file, const QVariantMap &metadata) {
    const QVariantMap others = metadata[KeptTexts].toMap();
    std::vector<std::pair<QString, QString>> texts;
    for (const auto &[key, name] : KnownTexts)
        if (const QString text = metadata[key].toString(); !text.isEmpty())
            texts.emplace_back(name, text);
    for (auto text = others.begin(); text != others.end(); ++text)
        texts.emplace_back(text.key(), text.value().toString());
    file.StartWriteChunk(Info);
    file << quint32(texts.size());
    for (const auto &[name, text] : texts)
        file << CString(name) << CString(text);
    file.FinishWriteChunk();
}

void writeMarkers(CFile &file, const QMMarkerList::Markers &markers) {
    const auto count = quint32(markers.size());
    file.StartWriteChunk(MarkerChunk);
    file << quint32(0) << count;
    quint32 identifier = 0;
    for (const QMMarker &marker : markers)
        file << quint32(0) << double(marker.position) << ++identifier << quint32(0) << quint32(0xFFFFFFFF)
             << quint32(0);
    file.FinishWriteChunk();

    file.StartWriteChunk(Colors);
    file << count;
    file.SetNumberType(CStream::LittleEndian);
    for (const QMMarker &marker : markers)
        file << quint16(marker.colorIndex);
    file.SetNumberType(CStream::BigEndian);
    file.FinishWriteChunk();

    file.StartWriteChunk(Names);
    file << count;
    qint64 offset = 0;
    identifier = 0;
    for (const QMMarker &marker : markers) {
        file << ++identifier << offset;
        offset += marker.name.toUtf8().size() + 1;
    }
    for (const QMMarker &marker : markers)
        file << CString(marker.name);
    file.FinishWriteChunk();
}

void writeTags(CFile &file, const QVariantMap &metadata, bool isNewSound) {
    writeTexts(file, metadata);
    if (const auto markers = markersIn(metadata); !markers.empty())
        writeMarkers(file, markers);
    QMid3Converter converter;
    converter.setVersion(QMid3Converter::versionOf(metadata));
    converter.setNewSound(isNewSound);
    converter.setKeepsMarkers(false);
    QVariantMap others = metadata;
    others.remove(key::Markers);
    const QByteArray tag = converter.dataFromTags(others);
    file.StartWriteChunk(Id3);
    file.WriteData(tag.constData(), tag.size());
    file.FinishWriteChunk();
}

class CafTags : public FileTags {
public:
    bool holdMarkers() const override { return true; }

    Extent read(const QString &path, const Media &, double rate, QVariantMap &metadata) const override {
        CFile file(CFileRec(path), CFile::ReadOnly);
        openCaf(file);
        readTags(file, metadata);
        QMid3Converter::moveMarkers(metadata, rate);
        metadata[KeptChunks] = readOtherChunks(file);
        Extent extent = readExtent(file);
        if (isCutOff(file))
            extent.least = std::numeric_limits<int64_t>::max();
        extent.bitRate = metadata[KeptTexts].toMap()[NominalRate].toInt();
        return extent;
    }

    /// Writes the tags behind the sound.
    Result<> add(const QString &path, const QVariantMap &metadata, const Extent &extent) const override {
        CFile file(CFileRec(path), CFile::ReadWrite);
        openCaf(file);
        file.SetMarker(file.GetStreamLength());
        for (const QVariant &value : metadata[KeptChunks].toList()) {
            const QVariantMap chunk = value.toMap();
            const QByteArray content = chunk["content"].toByteArray();
            file.StartWriteChunk(chunk["id"].toUInt());
            file.WriteData(content.constData(), content.size());
            file.FinishWriteChunk();
        }
        QVariantMap texts = metadata[KeptTexts].toMap();
        texts[Encoder] = "Velmora Pro";
        texts.remove(NominalRate);
        if (extent.bitRate > 0)
            texts[NominalRate] = QString::number(extent.bitRate);
        QVariantMap tags = metadata;
        tags[KeptTexts] = texts;
        writeTags(file, tags, true);
        file.CloseFile();
        return resultOf(file);
    }

    Result<> copy(const QString &path, const QString &copy, const QVariantMap &metadata, const QVariantMap &,
                  QMProcessing &task) const override {
        CFile from(CFileRec(path), CFile::ReadOnly), to(CFileRec(copy), CFile::ReadWrite);
        openCaf(from);
        startCaf(to);
        QVariantMap old;
        readTags(from, old);
        from.RewindChunkList();
        int64_t size = 0;
        for (; const quint32 id = from.OpenChunk(&size); from.CloseChunk()) {
            if (isIn(Tags, id))
                continue;
            to.StartWriteChunk(id);
            const auto progress = [&](double done) {
                return id == fourChars("data") ? task.progressTask(done) : task.cancelled();
            };
            if (Result<> copied = copyBytes(from, size, to, progress); !copied)
                return copied;
            to.FinishWriteChunk(); // also writes the size if the header had none
        }
        QVariantMap tags = QMid3Converter::withUnknownTags(metadata, old);
        tags[KeptTexts] = old[KeptTexts];
        QMid3Converter::moveMarkers(tags, old[key::MarkerRate].toDouble());
        writeTags(to, tags, false);
        to.CloseFile();
        return resultOf(to);
    }

private:
    /// Reads the tags, with the positions of markers at the rate of the file.
    static void readTags(CFile &file, QVariantMap &metadata) {
        int64_t size = 0;
        if (file.OpenFirstChunk(Id3, &size))
            metadata.insert(QMid3Converter().tagsFromData(file.ReadBytes(size)));
        readTexts(file, metadata);
        setMarkers(metadata, readMarkers(file));
        metadata[key::MarkerRate] = readRate(file);
    }
};

} // namespace

std::unique_ptr<FileTags> cafTags() { return std::make_unique<CafTags>(); }
