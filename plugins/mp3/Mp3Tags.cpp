#include "plugins/mp3/Mp3Tags.h"

#include "framework/base/CFile.h"
#include "framework/base/CString.h"
#include "framework/formats/FileParts.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/OtherTags.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/formats/QMid3Converter.h"
#include "platform/base/Errors.h"
#include "platform/base/Text.h"
#include "plugins/mp3/ApeTag.h"
#include "plugins/shared/MpegFrames.h"

#include <algorithm>
#include <cmath>

using platform::Encoding;
using platform::Result;

namespace {

constexpr int64_t HeaderBytes = 10; ///< of an ID3v2 tag
constexpr char HasTrailing[] = "QMHasID3v1";

struct Field {
    const char *key;
    qsizetype start, size;
};
constexpr Field Fields[] = {{key::Title, 3, 30},
                            {key::Artist, 33, 30},
                            {key::Album, 63, 30},
                            {key::Year, 93, 4},
                            {key::Comment, 97, 28}};
constexpr qsizetype BeforeTrack = 125, Track = 126, Genre = 127;

/// Returns the APE tag that ends at a position, behind the leading tag, or an empty array if there is none.
QByteArray apeTag(CFile &file, int64_t leading, int64_t end) {
    file.SetMarker(std::max<int64_t>(end - ApeTag::FooterBytes, 0));
    const int64_t size = ApeTag::sizeFrom(file.ReadBytes(ApeTag::FooterBytes));
    if (size == 0 || end - size < leading)
        return {};
    file.SetMarker(end - size);
    return file.ReadBytes(size);
}

bool hasTrack(const QByteArray &tag) { return tag[BeforeTrack] == 0 && tag[Track] != 0; }

/// Returns the size of a field. Without a track number, the comment uses its space, too.
qsizetype roomFor(const Field &field, const QByteArray &tag) {
    return field.start + field.size == BeforeTrack && !hasTrack(tag) ? field.size + 2 : field.size;
}

QVariantMap tagsFromTrailing(const QByteArray &tag) {
    QVariantMap tags;
    for (const Field &field : Fields) {
        // The text ends at the first zero.
        const QByteArray text(tag.mid(field.start, roomFor(field, tag)).constData());
        const auto unicode = platform::decodeText(text, Encoding::Utf8);
        const QString value = unicode.value_or(CString(text, Encoding::WindowsLatin1).GetString()).trimmed();
        if (!value.isEmpty())
            tags[field.key] = value;
    }
    if (hasTrack(tag))
        tags[key::Track] = QString::number(quint8(tag[Track]));
    if (const QString genre = QMid3Converter::genreWithNumber(quint8(tag[Genre])); !genre.isEmpty())
        tags[key::Genre] = genre;
    return tags;
}

/// Returns the ID3v1 tag with the changes of the metadata. A text that is too long is cut only if no other
/// tag contains all of it.
QByteArray makeTrailing(const QVariantMap &metadata, bool isOnlyTag, const QByteArray &old = {},
                        const QVariantMap &oldMetadata = {}) {
    QByteArray tag = old.isEmpty() ? "TAG" + QByteArray(TrailingTagBytes - 4, ' ') + '\xFF' : old;
    const QVariantMap told = isOnlyTag || old.isEmpty() ? tagsFromTrailing(tag) : oldMetadata;
    const auto isNew = [&](const char *key) { return metadata[key].toString() != told[key].toString(); };
    if (old.isEmpty() || isNew(key::Track) || isNew(key::Comment)) {
        const int track = metadata[key::Track].toString().section('/', 0, 0).toInt();
        tag[BeforeTrack] = 0;
        tag[Track] = char(track > 0 && track < 256 ? track : 0);
    }
    for (const Field &field : Fields) {
        if (!isNew(field.key))
            continue;
        const QString text = metadata[field.key].toString();
        const QByteArray bytes = platform::encodeText(text, Encoding::Latin1);
        const qsizetype room = bytes.size() > field.size ? roomFor(field, tag) : field.size;
        const bool isWhole = bytes.size() <= room && bytes == text.toUtf8();
        tag.replace(field.start, room,
                    (isOnlyTag || isWhole ? bytes.left(room) : QByteArray()).leftJustified(room));
    }
    if (isNew(key::Genre))
        tag[Genre] = char(QMid3Converter::numberOfGenre(metadata[key::Genre].toString()).value_or(255));
    return tag;
}

bool wantsTrailing(const QVariantMap &metadata) {
    return metadata[key::TagVersion].toString().startsWith("id3v1") || metadata[HasTrailing].toBool();
}

/// Returns whether an ID3v1 tag can store the whole metadata without changes.
bool fitsInTrailing(const QVariantMap &metadata) {
    if (metadata.contains(key::Artwork) || !markersIn(metadata).empty())
        return false;
    const QVariantMap told = tagsFromTrailing(makeTrailing(metadata, true));
    return std::ranges::all_of(QMid3Converter::textKeys(), [&](const QString &key) {
        return metadata[key].toString() == told[key].toString();
    });
}

/// Returns the version of ID3v2 to write: 2, 3 or 4, or 0 if the user wants ID3v1 and it can store
/// everything.
int tagVersion(const QVariantMap &metadata) {
    const QStringList version = metadata.value(key::TagVersion, "id3v2.3").toString().split('.');
    if (version[0] == "id3v2")
        return std::clamp(version.value(1).toInt(), 2, 4);
    return fitsInTrailing(metadata) ? 0 : 3;
}

/// Returns the whole ID3v2 tag, or an empty array for version 0.
QByteArray makeLeading(const QVariantMap &metadata, bool isNewSound, double seconds = 0) {
    const int version = tagVersion(metadata);
    if (version == 0)
        return {};
    QMid3Converter converter;
    converter.setVersion(version);
    converter.setNewSound(isNewSound);
    converter.setLength(seconds);
    return converter.dataFromTags(metadata);
}

/// Returns the APE tag of a file whose sound stays unchanged. If no value has changed, the tag stays the
/// same, too.
QByteArray changedApeTag(const QVariantMap &metadata, const QVariantMap &old) {
    const QByteArray bytes = old[ApeTag::Key].toByteArray();
    ApeTag tag(bytes);
    tag.update(metadata, old);
    return tag.bytes() == ApeTag(bytes).bytes() ? bytes : tag.bytes();
}

QByteArray apeTagForNewSound(const QVariantMap &metadata) {
    ApeTag tag(metadata[ApeTag::Key].toByteArray());
    tag.removeMeasurements();
    tag.keepOtherTexts(ownTexts(metadata).keys());
    tag.update(metadata, tag.metadata());
    return tag.bytes();
}

/// Returns the first frame with information, if lame has omitted it.
QByteArray missingInfo(CFile &file, double seconds) {
    const Mp3Audio audio = Mp3Audio::in(file);
    const MpegFrames frames = MpegFrames::find(file, audio.start, audio.end);
    file.SetMarker(audio.start);
    const QByteArray header = file.ReadBytes(MpegFrame::HeaderBytes);
    const std::optional<MpegFrame> first = MpegFrame::at(header);
    if (frames.info || !frames.haveOneRate || !first || first->layer != 3)
        return {};
    return EncodedSound{frames.count, audio.end - audio.start, std::llround(seconds * first->rate)}.infoFor(
        header);
}

double secondsOf(CFile &file, const QVariantMap &metadata) {
    const Mp3Audio audio = Mp3Audio::in(file);
    return markersIn(metadata).empty() ? 0 : MpegFrames::find(file, audio.start, audio.end).seconds;
}

Result<> copyAudio(CFile &from, const QString &copy, const QByteArray &leading, const QByteArray &trailing,
                   const std::function<bool(double)> &progress) {
    CFile to(CFileRec(copy, Mp3FileType), CFile::ReadWrite);
    const Mp3Audio audio = Mp3Audio::in(from);
    to.WriteData(leading.constData(), leading.size());
    from.SetMarker(audio.start);
    if (Result<> copied = copyBytes(from, audio.end - audio.start, to, progress); !copied)
        return copied;
    to.WriteData(trailing.constData(), trailing.size());
    to.CloseFile();
    return resultOf(to);
}

} // namespace

Mp3Audio Mp3Audio::in(CFile &file) {
    file.SetMarker(0);
    const int64_t leading = bytesOfLeadingTag(file.ReadBytes(HeaderBytes)), length = file.GetStreamLength();
    const int64_t start = leading > length ? 0 : leading; // the file contains only a part of the tag
    const int64_t end = length - trailingTag(file, start).size();
    return {start, end - apeTag(file, start, end).size()};
}

QVariantMap readMp3Tags(const QString &path) {
    CFile file(CFileRec(path), CFile::ReadOnly);
    if (file.GetStreamLength() < TrailingTagBytes)
        return {};
    QVariantMap metadata = {{key::FileSize, qint64(file.GetStreamLength())}};
    const int64_t leading = Mp3Audio::in(file).start;
    const QByteArray trailing = trailingTag(file, leading);
    if (!trailing.isEmpty()) {
        metadata.insert(tagsFromTrailing(trailing));
        metadata[key::TagVersion] = "id3v1";
        metadata[HasTrailing] = true;
    }
    if (const QByteArray ape = apeTag(file, leading, file.GetStreamLength() - trailing.size());
        !ape.isEmpty()) {
        const ApeTag tag(ape);
        metadata.insert(tag.metadata());
        metadata[ApeTag::Key] = ape;
        // These texts are for saving in other kinds of files.
        for (const auto &[name, texts] : tag.otherTexts().asKeyValueRange())
            setOwnText(metadata, name, texts);
    }
    if (leading > 0) {
        file.SetMarker(0);
        QMid3Converter converter;
        metadata.insert(converter.tagsFromData(file.ReadBytes(leading)));
        metadata[key::TagVersion] = QString("id3v2.%1").arg(converter.version());
    }
    if (ApeTag(metadata[ApeTag::Key].toByteArray()).hasCueSheet())
        notePart(metadata, FilePart::CueSheet);
    return metadata;
}

int64_t bytesOfNewTag(const QVariantMap &metadata) { return makeLeading(metadata, true).size(); }

Result<> copyWithTags(const QString &path, const QString &copy, const QVariantMap &metadata,
                      const std::function<bool(double)> &progress) {
    CFile from(CFileRec(path), CFile::ReadOnly);
    if (!from.IsValid())
        return platform::errorWithCode(from.LastError());
    if (Result<> sound = MpegFrames::checkSound(from, Mp3Audio::in(from).start); !sound)
        return sound;
    const QVariantMap old = readMp3Tags(path), tags = QMid3Converter::withUnknownTags(metadata, old);
    const QByteArray leading = makeLeading(tags, false, secondsOf(from, tags));
    QByteArray trailing = trailingTag(from, Mp3Audio::in(from).start);
    if (!trailing.isEmpty() || wantsTrailing(tags))
        trailing = makeTrailing(tags, leading.isEmpty(), trailing, old);
    return copyAudio(from, copy, leading, changedApeTag(tags, old) + trailing, progress);
}

Result<> putTags(const QString &path, const QVariantMap &metadata, double seconds) {
    CFile file(CFileRec(path), CFile::ReadWrite);
    const QByteArray tag = makeLeading(metadata, true, secondsOf(file, metadata));
    const QByteArray trailing =
        apeTagForNewSound(metadata) +
        (wantsTrailing(metadata) ? makeTrailing(metadata, tag.isEmpty()) : QByteArray());
    const QByteArray info = missingInfo(file, seconds);
    const int64_t room = Mp3Audio::in(file).start;
    if (room < tag.size() || !info.isEmpty())
        return replaceSoundFile(path, [&](const QString &copy) {
            return copyAudio(file, copy, tag + info, trailing, [](double) { return false; });
        });
    if (!tag.isEmpty()) {
        file.SetMarker(6);
        const QByteArray size = file.ReadBytes(4);
        const QByteArray filled = tag.leftJustified(room, '\0').replace(6, 4, size);
        file.SetMarker(0);
        file.WriteData(filled.constData(), filled.size());
    }
    file.SetMarker(file.GetStreamLength());
    file.WriteData(trailing.constData(), trailing.size());
    file.CloseFile();
    return resultOf(file);
}
