#include "framework/formats/QMid3Converter.h"

#include "framework/base/CIOHandle.h"
#include "framework/formats/Artwork.h"
#include "framework/formats/Cid3Header.h"
#include "framework/formats/MarkerColors.h"
#include "framework/model/QMMarkerList.h"
#include "platform/base/Log.h"
#include "platform/system/UserDefaults.h"

#include <QRegularExpression>
#include <QStringDecoder>
#include <algorithm>
#include <limits>

using platform::Encoding;
using platform::fourChars;
using platform::UserDefaults;
using Markers = QMMarkerList::Markers;

namespace {

constexpr quint32 Comment = fourChars("COMM"), Lyrics = fourChars("USLT"), Genre = fourChars("TCON"),
                  Year = fourChars("TYER"), Date = fourChars("TDRC"), Encoder = fourChars("TENC"),
                  Url = fourChars("WOAS"), Picture = fourChars("APIC"), Private = fourChars("PRIV");

struct Key {
    quint32 id;
    const char *key;
};
/// What is text, in the order in which it is written.
constexpr Key Keys[] = {
    {fourChars("GRP1"), "QMGrouping"},
    {fourChars("TIT2"), "QMTitle"},
    {fourChars("TALB"), "QMAlbum"},
    {fourChars("TPE1"), "QMArtist"},
    {Year, "QMYear"},
    {fourChars("TRCK"), "QMTrack"},
    {fourChars("TBPM"), "QMBeats"},
    {Comment, "QMComment"},
    {Lyrics, "QMLyrics"},
    {Genre, "QMGenre"},
    {fourChars("TIT3"), "QMDescription"},
    {fourChars("TPE2"), "QMAlbumArtist"},
    {fourChars("TCOM"), "QMComposer"},
    {fourChars("TPE3"), "QMConductor"},
    {fourChars("TPE4"), "QMProducer"},
    {fourChars("TCOP"), "QMCopyright"},
    {fourChars("TPUB"), "QMPublisher"},
    {Url, "QMPodcastURL"},
    {fourChars("TSRC"), "QMISRC"},
};

/// How the texts of a frame are encoded: its first byte says so.
class TextCoding {
public:
    enum Number : char { Latin1, Utf16, Utf16BigEndian, Utf8 };
    explicit TextCoding(char number) : _number(number) {}
    /// The one that any program reads, if it has all characters.
    static TextCoding of(const QString &text) {
        const bool simple = std::all_of(text.begin(), text.end(), [](QChar c) {
            return c.unicode() < 0x80 || (c.unicode() >= 0xA0 && c.unicode() <= 0xFF);
        });
        return TextCoding(simple ? Latin1 : Utf16);
    }

    char number() const { return _number; }

    QByteArray encode(const QString &text) const {
        return _number == Latin1 ? platform::encodeText(text, Encoding::Latin1)
                                 : "\xFE\xFF" + platform::encodeText(text, Encoding::Utf16BigEndian);
    }
    QByteArray end() const { return QByteArray(isWide() ? 2 : 1, '\0'); }

    /// Takes a text from the front of the data, and the zero behind it.
    QString takeFrom(QByteArray &data) const {
        const qsizetype length = lengthOfText(data);
        const QByteArray text = data.left(length);
        data.remove(0, length + end().size());
        if (isWide())
            return wideText(text);
        return CString(text, _number == Utf8 ? Encoding::Utf8 : Encoding::WindowsLatin1).GetString();
    }

private:
    bool isWide() const { return _number == Utf16 || _number == Utf16BigEndian; }

    qsizetype lengthOfText(const QByteArray &data) const {
        const qsizetype width = end().size();
        for (qsizetype i = 0; i + width <= data.size(); i += width)
            if (data[i] == 0 && data[i + width - 1] == 0)
                return i;
        return data.size();
    }

    QString wideText(const QByteArray &text) const {
        const bool marked = text.startsWith("\xFE\xFF") || text.startsWith("\xFF\xFE");
        const bool bigEndian = marked ? text[0] == '\xFE' : _number == Utf16BigEndian;
        QStringDecoder decoder(bigEndian ? QStringDecoder::Utf16BE : QStringDecoder::Utf16LE);
        return decoder(QByteArrayView(text).sliced(marked ? 2 : 0));
    }

    char _number;
};

QVariantList genreSetting(const char *key) { return UserDefaults::standard().value(key).toList(); }

QString genreFromFile(const QString &text) {
    static const QRegularExpression numbered("^\\((\\d+)\\)(.*)$|^(\\d+)$",
                                             QRegularExpression::DotMatchesEverythingOption);
    const QRegularExpressionMatch match = numbered.match(text);
    if (!match.hasMatch())
        return text;
    const QString genre = QMid3Converter::genreWithNumber((match.captured(1) + match.captured(3)).toInt());
    return genre.isEmpty() ? match.captured(match.captured(3).isEmpty() ? 2 : 3) : genre;
}

QString genreForFile(const QString &genre) {
    const std::optional<int> number = QMid3Converter::numberOfGenre(genre);
    return number ? '(' + QString::number(*number) + ')' : genre;
}

/// Comments and lyrics tell their language, and have a description.
struct DescribedText {
    QString description, text;
};

DescribedText describedText(const Cid3Tag &tag) {
    const TextCoding coding(tag.data.isEmpty() ? 0 : tag.data[0]);
    QByteArray rest = tag.data.mid(4);
    const QString description = coding.takeFrom(rest);
    return {description, coding.takeFrom(rest)};
}

QString textOf(const Cid3Tag &tag) {
    QByteArray rest = tag.data;
    if (tag.id == Url)
        return TextCoding(TextCoding::Latin1).takeFrom(rest);
    if (tag.id == Comment || tag.id == Lyrics)
        return describedText(tag).text;
    const TextCoding coding(rest.isEmpty() ? 0 : rest[0]);
    rest.remove(0, 1);
    const QString text = coding.takeFrom(rest);
    return tag.id == Genre ? genreFromFile(text) : text;
}

QByteArray dataOf(quint32 id, const QString &value) {
    const QString text = (id == Genre ? genreForFile(value) : value).normalized(QString::NormalizationForm_C);
    if (id == Url)
        return text.toUtf8() + '\0';
    const TextCoding coding = TextCoding::of(text);
    if (id == Comment || id == Lyrics)
        return coding.number() + QByteArray("eng") + coding.end() + coding.encode(text) + coding.end();
    return coding.number() + coding.encode(text);
}

// The editor's own frame: its name, then chunks.

const QByteArray Owner("Velmora II 3.5\0", 15);

bool isOwn(const Cid3Tag &tag) { return tag.id == Private && tag.data.startsWith(Owner); }

/// Takes out the fullest one, of several the last.
std::optional<Cid3Tag> takeTag(Cid3Header &header, quint32 id) {
    auto best = header.tags.end();
    for (auto tag = header.tags.begin(); tag != header.tags.end(); ++tag)
        if (tag->id == id && (id != Private || isOwn(*tag)) &&
            (best == header.tags.end() || tag->data.size() >= best->data.size()))
            best = tag;
    if (best == header.tags.end())
        return {};
    Cid3Tag tag = std::move(*best);
    header.tags.erase(best);
    return tag;
}

void takeText(Cid3Header &header, quint32 id, const char *key, QVariantMap &metadata) {
    const std::optional<Cid3Tag> tag = takeTag(header, id);
    const QString text = tag ? textOf(*tag) : QString();
    if (!text.isEmpty())
        metadata[key] = text;
}

/// The one without a description; else one that is not a program's own remark.
void takeComment(Cid3Header &header, QVariantMap &metadata) {
    auto best = header.tags.end();
    for (auto tag = header.tags.begin(); tag != header.tags.end(); ++tag) {
        if (tag->id != Comment)
            continue;
        const QString description = describedText(*tag).description;
        if (!description.startsWith("iTun"))
            best = tag;
        if (description.isEmpty())
            break;
    }
    if (best == header.tags.end())
        return;
    const QString text = textOf(*best);
    if (!text.isEmpty())
        metadata["QMComment"] = text;
    header.tags.erase(best);
}

/// The last version has a date in place of the year. Some programs write both.
void takeYear(Cid3Header &header, QVariantMap &metadata) {
    takeText(header, Year, "QMYear", metadata);
    takeText(header, Date, "QMYear", metadata);
}

/// What more is said of the date has its place in version 4, and is known in version 3 as well.
void putYear(Cid3Header &header, const QString &year) {
    static const QRegularExpression date("^\\d{4}-");
    const bool isDate = date.match(year).hasMatch();
    header.tags.push_back({Year, dataOf(Year, isDate ? year.left(4) : year)});
    if (header.version == 4 || (header.version == 3 && isDate))
        header.tags.push_back({Date, dataOf(Date, year)});
}

Markers oldMarkers(CStream &chunk) {
    qint32 count;
    chunk >> count;
    Markers markers;
    while (count-- > 0 && chunk.GetMarker() < chunk.GetStreamLength()) {
        qint32 position;
        qint16 color;
        CString name;
        chunk >> position >> color >> name;
        markers.push_back({name.GetString(), position, markerColorIndex(color)});
    }
    return markers;
}

void takePrivate(Cid3Header &header, QVariantMap &metadata) {
    const std::optional<Cid3Tag> tag = takeTag(header, Private);
    if (!tag)
        return;
    CIOHandle stream(tag->data.mid(Owner.size()));
    Markers markers;
    int64_t size;
    if (stream.OpenFirstChunk(fourChars("marn"), &size)) {
        const auto archive = platform::readArchive(stream.ReadBytes(size), QMMarkerList::decoders());
        if (archive)
            markers = QMMarkerList::markersFromArchive(archive->toList());
        stream.CloseChunk();
    }
    if (markers.empty() && stream.OpenFirstChunk(fourChars("maru"), &size)) {
        CIOHandle chunk(stream.ReadBytes(size));
        markers = oldMarkers(chunk);
        stream.CloseChunk();
    }
    if (!markers.empty())
        metadata["QMMarkerList"] = platform::archivedValue(std::make_shared<QMMarkerList>(markers));
    if (stream.OpenFirstChunk(fourChars("osrt"))) {
        double rate;
        stream >> rate;
        metadata["QMOriginalSampleRate"] = rate;
    }
}

void putPrivate(Cid3Header &header, const Markers &markers, const QVariant &originalRate) {
    CIOHandle stream;
    stream.StartWriteChunk(fourChars("maru"));
    stream << qint32(markers.size());
    for (const QMMarker &marker : markers)
        stream << qint32(std::min<int64_t>(marker.position, std::numeric_limits<qint32>::max()))
               << qint16(markerColorCode(marker.colorIndex)) << CString(marker.name);
    stream.FinishWriteChunk();
    if (const auto archive = platform::writeArchive(QMMarkerList::archivedMarkers(markers))) {
        stream.StartWriteChunk(fourChars("marn"));
        stream.WriteData(archive->constData(), archive->size());
        stream.FinishWriteChunk();
    }
    if (originalRate.isValid()) {
        stream.StartWriteChunk(fourChars("osrt"));
        stream << originalRate.toDouble();
        stream.FinishWriteChunk();
    }
    header.tags.push_back({Private, Owner + stream.GetDatas(), 0x4000});
}

void takeArtwork(Cid3Header &header, QVariantMap &metadata) {
    std::optional<Cid3Tag> tag = takeTag(header, Picture);
    if (!tag)
        return;
    const TextCoding coding(tag->data.isEmpty() ? 0 : tag->data[0]);
    QByteArray rest = tag->data.mid(1);
    TextCoding(TextCoding::Latin1).takeFrom(rest); // its MIME type
    rest.remove(0, 1);                             // what it shows
    coding.takeFrom(rest);
    const QImage artwork = artworkFromFile(rest);
    if (artwork.isNull())
        header.tags.push_back(std::move(*tag));
    else
        metadata["QMArtwork"] = artwork;
}

void putArtwork(Cid3Header &header, const QImage &artwork, const QString &comment) {
    const QByteArray file = fileOfArtwork(artwork);
    const QByteArray type = file.startsWith("\xFF\xD8") ? "image/jpeg" : "image/png";
    const TextCoding coding = TextCoding::of(comment);
    header.tags.push_back({Picture, coding.number() + type + QByteArray(2, '\0') + coding.encode(comment) +
                                        coding.end() + file});
}

// Frames that have no key.

QVariantMap dictionaryOf(const Cid3Tag &tag) {
    const QString name = QString::fromLatin1(platform::lettersOf(tag.id));
    return {{"type", '\'' + name + '\''}, {"data", tag.data}, {"flags", qint64(tag.flags)}};
}

std::optional<Cid3Tag> tagOf(const QVariantMap &dictionary) {
    const QByteArray type = dictionary["type"].toString().toLatin1();
    if (type.size() != 6)
        return {};
    quint32 id = 0;
    for (int i = 1; i <= 4; i++)
        id = id << 8 | quint8(type[i]);
    return Cid3Tag{id, dictionary["data"].toByteArray(), quint16(dictionary["flags"].toUInt())};
}

} // namespace

void QMid3Converter::setVersion(int version) {
    if (version >= 2 && version <= 4)
        _version = version;
    else
        qCInfo(platform::logger) << "id3v2 tags have to have a version between 2 and 4!!";
}

QVariantMap QMid3Converter::tagsFromData(const QByteArray &bytes) {
    CIOHandle stream(bytes);
    Cid3Header header;
    header.ParseFromStream(stream);
    _version = header.version;
    QVariantMap metadata;
    extractMetadata(metadata, std::move(header));
    return metadata;
}

void QMid3Converter::extractMetadata(QVariantMap &metadata, Cid3Header tag) {
    for (const auto &[id, key] : Keys)
        if (id != Comment && id != Year)
            takeText(tag, id, key, metadata);
    takeComment(tag, metadata);
    takeYear(tag, metadata);
    takeText(tag, Encoder, "QMEncoder", metadata);
    takePrivate(tag, metadata);
    takeArtwork(tag, metadata);
    QVariantList unknown;
    for (const Cid3Tag &other : tag.tags)
        unknown.push_back(dictionaryOf(other));
    if (!unknown.empty())
        metadata["QMUnknownID3Tags"] = unknown;
}

QByteArray QMid3Converter::dataFromTags(const QVariantMap &metadata) const {
    Cid3Header header;
    header.version = _version;
    for (const QVariant &unknown : metadata["QMUnknownID3Tags"].toList())
        if (const std::optional<Cid3Tag> tag = tagOf(unknown.toMap()))
            header.tags.push_back(*tag);
    for (const auto &[id, key] : Keys) {
        const QString text = metadata[key].toString();
        if (id == Year && !text.isEmpty())
            putYear(header, text);
        else if (!text.isEmpty())
            header.tags.push_back({id, dataOf(id, text)});
    }
    const auto markers = platform::archivedObject<QMMarkerList>(metadata["QMMarkerList"]);
    if (markers && !markers->markers().empty())
        putPrivate(header, markers->markers(), metadata["QMOriginalSampleRate"]);
    const auto artwork = metadata["QMArtwork"].value<QImage>();
    if (!artwork.isNull())
        putArtwork(header, artwork, metadata["QMArtworkComment"].toString());

    CIOHandle stream;
    header.DumpToStream(stream);
    return stream.GetDatas();
}

QString QMid3Converter::genreWithNumber(int number) {
    return genreSetting("QMGenreList").value(genreSetting("QMIndexList").indexOf(number)).toString();
}

std::optional<int> QMid3Converter::numberOfGenre(const QString &genre) {
    const QVariant number = genreSetting("QMIndexList").value(genreSetting("QMGenreList").indexOf(genre));
    return number.isValid() ? std::optional(number.toInt()) : std::nullopt;
}

bool QMid3Converter::hasTags(const QVariantMap &metadata) {
    return metadata.contains("QMArtwork") || metadata.contains("QMUnknownID3Tags") ||
           std::any_of(std::begin(Keys), std::end(Keys),
                       [&](const Key &key) { return metadata.contains(key.key); });
}
