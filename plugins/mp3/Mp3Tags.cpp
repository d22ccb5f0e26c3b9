#include "plugins/mp3/Mp3Tags.h"

#include "framework/base/CFile.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/formats/QMid3Converter.h"
#include "framework/model/QMMarkerList.h"
#include "platform/base/Errors.h"
#include "platform/base/Text.h"

#include <algorithm>

using platform::Encoding;
using platform::Result;

namespace {

constexpr int64_t HeaderBytes = 10; ///< of an ID3v2 tag
constexpr int64_t TrailingBytes = 128;

struct Field {
    const char *key;
    qsizetype start, size;
};
constexpr Field Fields[] = {
    {"QMTitle", 3, 30}, {"QMArtist", 33, 30}, {"QMAlbum", 63, 30}, {"QMYear", 93, 4}, {"QMComment", 97, 28}};
constexpr qsizetype BeforeTrack = 125, Track = 126, Genre = 127;

/// Of the ID3v2 tag at the beginning. 0: there is none, or only a part of one.
int64_t leadingBytes(CFile &file) {
    file.SetMarker(0);
    const QByteArray header = file.ReadBytes(HeaderBytes);
    if (header.size() < HeaderBytes || !header.startsWith("ID3"))
        return 0;
    int64_t size = 0;
    for (int i = 6; i < HeaderBytes; i++)
        size = size << 7 | (header[i] & 0x7F);
    return size == 0 || size + HeaderBytes > file.GetStreamLength() ? 0 : size + HeaderBytes;
}

/// The ID3v1 tag at the end, behind so many bytes. Empty: there is none.
QByteArray trailingTag(CFile &file, int64_t leading) {
    const int64_t start = file.GetStreamLength() - TrailingBytes;
    if (start < leading)
        return {};
    file.SetMarker(start);
    const QByteArray tag = file.ReadBytes(TrailingBytes);
    return tag.startsWith("TAG") ? tag : QByteArray();
}

QVariantMap tagsFromTrailing(const QByteArray &tag) {
    QVariantMap tags;
    for (const auto &[key, start, size] : Fields) {
        const QByteArray text(tag.mid(start, size).constData()); // to the first zero
        const auto unicode = platform::decodeText(text, Encoding::Utf8);
        const QString value = (unicode ? unicode : platform::decodeText(text, Encoding::WindowsLatin1))
                                  .value_or(QString())
                                  .trimmed();
        if (!value.isEmpty())
            tags[key] = value;
    }
    if (tag[BeforeTrack] == 0 && tag[Track] != 0)
        tags["QMTrack"] = QString::number(quint8(tag[Track]));
    if (const QString genre = QMid3Converter::genreWithNumber(quint8(tag[Genre])); !genre.isEmpty())
        tags["QMGenre"] = genre;
    return tags;
}

/// A text that doesn't fit is only cut if no other tag has it whole.
QByteArray makeTrailing(const QVariantMap &metadata, bool isOnlyTag) {
    QByteArray tag = "TAG" + QByteArray(TrailingBytes - 3, ' ');
    for (const auto &[key, start, size] : Fields) {
        const QString text = metadata[key].toString();
        const QByteArray bytes = platform::encodeText(text, Encoding::Latin1);
        if (isOnlyTag || (bytes.size() <= size && bytes == text.toUtf8()))
            tag.replace(start, std::min(size, bytes.size()), bytes.left(size));
    }
    const int track = metadata["QMTrack"].toString().section('/', 0, 0).toInt();
    tag[BeforeTrack] = 0;
    tag[Track] = char(track > 0 && track < 256 ? track : 0);
    tag[Genre] = char(QMid3Converter::numberOfGenre(metadata["QMGenre"].toString()).value_or(255));
    return tag;
}

} // namespace

QVariantMap readMp3Tags(const QString &path) {
    CFile file(CFileRec(path), CFile::ReadOnly);
    if (file.GetStreamLength() < TrailingBytes)
        return {};
    QVariantMap metadata = {{"QMFilesize", qint64(file.GetStreamLength())}};
    const int64_t leading = leadingBytes(file);
    if (const QByteArray trailing = trailingTag(file, leading); !trailing.isEmpty()) {
        metadata.insert(tagsFromTrailing(trailing));
        metadata["QMTagversion"] = "id3v1";
    }
    if (leading > 0) {
        file.SetMarker(0);
        QMid3Converter converter;
        metadata.insert(converter.tagsFromData(file.ReadBytes(leading)));
        metadata["QMTagversion"] = QString("id3v2.%1").arg(converter.version());
    }
    return metadata;
}

int tagVersion(const QVariantMap &metadata) {
    const QStringList version = metadata.value("QMTagversion", "id3v2.3").toString().split('.');
    if (version[0] == "id3v2")
        return std::clamp(version.value(1).toInt(), 2, 4);
    const auto markers = platform::archivedObject<QMMarkerList>(metadata["QMMarkerList"]);
    return markers && !markers->markers().empty() ? 3 : 0;
}

QByteArray leadingTag(const QVariantMap &metadata) {
    const int version = tagVersion(metadata);
    if (version == 0)
        return {};
    QMid3Converter converter;
    converter.setVersion(version);
    return converter.dataFromTags(metadata);
}

Result<> copyWithTags(const QString &path, const QString &copy, const QVariantMap &metadata,
                      const std::function<bool(double)> &progress) {
    CFile from(CFileRec(path), CFile::ReadOnly), to(CFileRec(copy, Mp3FileType), CFile::ReadWrite);
    if (!from.IsValid())
        return platform::errorWithCode(from.LastError());
    const int64_t start = leadingBytes(from);
    const bool hadTrailing = !trailingTag(from, start).isEmpty();
    const int64_t end = from.GetStreamLength() - (hadTrailing ? TrailingBytes : 0);

    const QByteArray leading = leadingTag(metadata);
    to.WriteData(leading.constData(), leading.size());
    from.SetMarker(start);
    if (Result<> copied = copyBytes(from, end - start, to, progress); !copied)
        return copied;
    if (hadTrailing || leading.isEmpty()) {
        const QByteArray trailing = makeTrailing(metadata, leading.isEmpty());
        to.WriteData(trailing.constData(), trailing.size());
    }
    to.CloseFile();
    return resultOf(to);
}

Result<> putTags(const QString &path, const QVariantMap &metadata) {
    const QByteArray tag = leadingTag(metadata);
    if (tag.isEmpty())
        return {};
    CFile file(CFileRec(path), CFile::ReadWrite);
    const int64_t room = leadingBytes(file);
    if (room < tag.size()) {
        file.CloseFile();
        return replaceSoundFile(path, [&](const QString &copy) {
            return copyWithTags(path, copy, metadata, [](double) { return false; });
        });
    }
    file.SetMarker(6);
    const QByteArray size = file.ReadBytes(4);
    const QByteArray filled = tag.leftJustified(room, '\0').replace(6, 4, size);
    file.SetMarker(0);
    file.WriteData(filled.constData(), filled.size());
    file.CloseFile();
    return resultOf(file);
}
