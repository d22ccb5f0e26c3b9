#include "framework/formats/QMid3Converter.h"

#include "framework/base/CIOHandle.h"
#include "framework/formats/Artwork.h"
#include "framework/formats/FileParts.h"
#include "framework/formats/Id3Chapters.h"
#include "framework/formats/Id3Picture.h"
#include "framework/formats/Id3Text.h"
#include "framework/formats/Id3Versions.h"
#include "framework/formats/MarkerColors.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/OtherTags.h"
#include "framework/formats/SameSound.h"
#include "platform/base/Log.h"
#include "platform/base/Text.h"
#include "platform/system/UserDefaults.h"

#include <QRegularExpression>
#include <algorithm>
#include <cmath>
#include <limits>

using platform::fourChars;
using platform::UserDefaults;
using Frames = Cid3Tag::Frames;
using Markers = QMMarkerList::Markers;

namespace {

constexpr quint32 Comment = fourChars("COMM"), Lyrics = fourChars("USLT"), Genre = fourChars("TCON"),
                  Year = fourChars("TYER"), Date = fourChars("TDRC"), Encoder = fourChars("TENC"),
                  Url = fourChars("WOAS"), PictureFrame = fourChars("APIC"), Private = fourChars("PRIV");

struct Key {
    quint32 id;
    const char *key;
};
/// The keys whose values are texts, in the order in which they are written.
constexpr Key Keys[] = {
    {fourChars("GRP1"), key::Grouping},
    {fourChars("TIT2"), key::Title},
    {fourChars("TALB"), key::Album},
    {fourChars("TPE1"), key::Artist},
    {Year, key::Year},
    {fourChars("TRCK"), key::Track},
    {fourChars("TBPM"), key::Beats},
    {Comment, key::Comment},
    {Lyrics, key::Lyrics},
    {Genre, key::Genre},
    {fourChars("TIT3"), key::Description},
    {fourChars("TPE2"), key::AlbumArtist},
    {fourChars("TCOM"), key::Composer},
    {fourChars("TPE3"), key::Conductor},
    {fourChars("TPE4"), key::Producer},
    {fourChars("TCOP"), key::Copyright},
    {fourChars("TPUB"), key::Publisher},
    {Url, key::PodcastUrl},
    {fourChars("TSRC"), key::Isrc},
};

/// Frames whose texts may contain several entries.
constexpr quint32 Lists[] = {fourChars("TPE1"), fourChars("TPE2"), fourChars("TPE3"),
                             fourChars("TPE4"), fourChars("TCOM"), Genre};
const QString BetweenEntries = "; ";

bool isList(quint32 id) { return std::ranges::find(Lists, id) != std::end(Lists); }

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

bool hasDescription(quint32 id) { return id == Comment || id == Lyrics; }

QString textOf(const Cid3Tag &frame) {
    if (frame.id == Url)
        return platform::decodeText(frame.data.constData(), platform::Encoding::Utf8)
            .value_or(QString::fromLatin1(frame.data.constData()));
    QStringList texts = Id3Text(frame).texts;
    texts.removeAll(QString());
    if (frame.id == Genre)
        std::ranges::transform(texts, texts.begin(), genreFromFile);
    return texts.join(BetweenEntries);
}

QByteArray dataOf(quint32 id, const QString &value, int version, const Cid3Tag *old = nullptr) {
    const QString text = value.normalized(QString::NormalizationForm_C);
    if (id == Url)
        return text.toUtf8() + '\0';
    QStringList texts = isList(id) ? text.split(BetweenEntries, Qt::SkipEmptyParts) : QStringList(text);
    if (id == Genre && texts.size() == 1)
        texts = {genreForFile(text)};
    Id3Text written(texts);
    if (old && hasDescription(id)) {
        written = Id3Text(*old);
        written.texts = texts;
    }
    return written.dataFor(id, version);
}

// The functions below find the frame for a key, if there may be several.

/// The editor's own frame contains this name, followed by chunks.
const QByteArray Owner("Velmora II 3.5\0", 15);

/// Returns the comment without a description, or else the last one that isn't the note of a program.
Frames::iterator findComment(Frames &frames) {
    auto best = frames.end();
    for (auto frame = frames.begin(); frame != frames.end(); ++frame) {
        if (frame->id != Comment)
            continue;
        const QString description = Id3Text(*frame).description;
        if (!description.startsWith("iTun"))
            best = frame;
        if (description.isEmpty())
            break;
    }
    return best;
}

/// For pictures, returns the front cover. For other frames, returns the longest one, and the last of equal
/// ones.
Frames::iterator findFrame(Frames &frames, quint32 id) {
    if (id == Comment)
        return findComment(frames);
    const auto rank = [](const Cid3Tag &frame) {
        const bool isFront = frame.id == PictureFrame && Id3Picture::of(frame).kind == Id3Picture::FrontCover;
        return std::pair(isFront, frame.data.size());
    };
    auto best = frames.end();
    for (auto frame = frames.begin(); frame != frames.end(); ++frame)
        if (frame->id == id && (id != Private || frame->data.startsWith(Owner)) &&
            (best == frames.end() || rank(*frame) >= rank(*best)))
            best = frame;
    return best;
}

/// Before version 2.4, some programs write a separate frame for each artist.
QString textOf(Frames &frames, quint32 id) {
    if (isList(id)) {
        QStringList texts;
        for (const Cid3Tag &frame : frames)
            if (frame.id == id)
                texts += textOf(frame);
        texts.removeAll(QString());
        texts.removeDuplicates();
        return texts.join(BetweenEntries);
    }
    const auto frame = findFrame(frames, id);
    return frame == frames.end() ? QString() : textOf(*frame);
}

void putText(Frames &frames, quint32 id, const QString &text, int version) {
    const auto old = findFrame(frames, id);
    if (old == frames.end()) {
        if (!text.isEmpty())
            frames.push_back({id, dataOf(id, text, version), 0, version});
        return;
    }
    if (old->version == version && textOf(frames, id) == text)
        return;
    *old = {id, text.isEmpty() ? QByteArray() : dataOf(id, text, version, &*old), 0, version};
    // Other comments and lyrics, such as those in other languages, are kept.
    const Cid3Tag written = *old;
    std::erase_if(frames, [&](const Cid3Tag &frame) {
        return frame.id == id &&
               (frame.data.isEmpty() || (!hasDescription(id) && frame.data != written.data));
    });
}

/// Version 2.4 has a date instead of the year, and some programs write both.
QString yearOf(Frames &frames) {
    const QString date = textOf(frames, Date);
    return date.isEmpty() ? textOf(frames, Year) : date;
}

/// The full date is stored in a frame of version 2.4, which many programs also support in version 2.3.
void putYear(Frames &frames, const QString &year, int version) {
    const auto isYear = [](const Cid3Tag &frame) { return frame.id == Year || frame.id == Date; };
    const auto isOfVersion = [&](const Cid3Tag &frame) { return !isYear(frame) || frame.version == version; };
    if (yearOf(frames) == year && std::ranges::all_of(frames, isOfVersion))
        return;
    std::erase_if(frames, isYear);
    if (year.isEmpty())
        return;
    static const QRegularExpression date("^\\d{4}-");
    const bool isDate = date.match(year).hasMatch();
    putText(frames, Year, isDate ? year.left(4) : year, version);
    if (version == 4 || (version == 3 && isDate))
        putText(frames, Date, year, version);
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

void takePrivate(Frames &frames, QVariantMap &metadata) {
    const auto frame = findFrame(frames, Private);
    if (frame == frames.end())
        return;
    CIOHandle stream(frame->data.mid(Owner.size()));
    frames.erase(frame);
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
        setMarkers(metadata, markers);
    if (stream.OpenFirstChunk(fourChars("osrt"))) {
        double rate;
        stream >> rate;
        metadata[key::MarkerRate] = rate;
    }
}

void putPrivate(Frames &frames, const Markers &markers, const QVariant &originalRate) {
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
    frames.push_back({Private, Owner + stream.GetDatas(), 0x4000});
}

constexpr double InMilliseconds = 1000;

QVariantMap linkIn(const QVariantMap &notes) {
    const QVariant link = notes.value(LinkOfChapter);
    return link.isValid() ? QVariantMap{{LinkOfChapter, link}} : QVariantMap();
}

void readChapters(const Frames &frames, QVariantMap &metadata) {
    const Markers markers = markersFromChapters(frames);
    if (markers.empty())
        return;
    setMarkers(metadata, markers);
    metadata[key::MarkerRate] = InMilliseconds;
}

void readArtwork(Frames &frames, QVariantMap &metadata) {
    const auto frame = findFrame(frames, PictureFrame);
    if (frame == frames.end())
        return;
    const QImage artwork = artworkFromFile(Id3Picture::of(*frame).file);
    if (!artwork.isNull())
        metadata[key::Artwork] = artwork;
}

void putArtwork(Frames &frames, const QImage &artwork, const QString &description) {
    const auto old = findFrame(frames, PictureFrame);
    const QByteArray oldFile = old == frames.end() ? QByteArray() : Id3Picture::of(*old).file;
    if (artworkFromFile(oldFile) == artwork) // also true if there is neither
        return;
    if (old != frames.end())
        frames.erase(old);
    if (artwork.isNull())
        return;
    const QByteArray file = fileOfArtwork(artwork);
    const QByteArray type = file.startsWith("\xFF\xD8") ? "image/jpeg" : "image/png";
    frames.push_back({PictureFrame, Id3Picture{type, file, description}.data()});
}

// Returns frames from the list in the metadata.

Frames framesOf(const QVariantList &list, int version) {
    Frames frames;
    for (const QVariant &entry : list) {
        const QVariantMap frame = entry.toMap();
        const QByteArray type = frame["type"].toString().toLatin1();
        if (type.size() != 6)
            continue;
        quint32 id = 0;
        for (int i = 1; i <= 4; i++)
            id = id << 8 | quint8(type[i]);
        frames.push_back({id, frame["data"].toByteArray(), quint16(frame["flags"].toUInt()),
                          frame.value("version", version).toInt()});
    }
    return frames;
}

/// Writes the metadata into the frames, except for markers.
void putTags(Frames &frames, const QVariantMap &metadata, int version) {
    for (const auto &[id, key] : Keys)
        if (id == Year)
            putYear(frames, metadata[key].toString(), version);
        else
            putText(frames, id, metadata[key].toString(), version);
    putArtwork(frames, artworkIn(metadata), metadata[key::ArtworkComment].toString());
    convertFrames(frames, version);
}

/// Returns whether the name of one of the user's own texts begins with one of these.
bool isCalled(const Cid3Tag &frame, std::initializer_list<const char *> starts) {
    if (frame.id != Comment && frame.id != fourChars("TXXX"))
        return false;
    const QString description = Id3Text(frame).description.toUpper();
    return std::ranges::any_of(starts, [&](const char *start) { return description.startsWith(start); });
}

/// Returns whether a frame contains times of the sound, which edits don't move.
bool tellsTimes(const Cid3Tag &frame) {
    return frame.id == QMid3Converter::TimedLyrics || frame.id == fourChars("SYTC") ||
           frame.id == fourChars("ETCO");
}

bool isAboutLoudness(const Cid3Tag &frame) {
    return frame.id == fourChars("RVA2") || frame.id == fourChars("RVAD") ||
           ((frame.id == Comment || frame.id == fourChars("TXXX")) &&
            tellsLoudness(Id3Text(frame).description));
}

/// Returns whether a frame is only valid for one encoding of the sound.
bool isAboutSound(const Cid3Tag &frame) {
    constexpr quint32 Ids[] = {fourChars("TLEN"), fourChars("MLLT"), fourChars("ASPI"),
                               fourChars("SEEK"), fourChars("TSSE"), Encoder};
    return std::ranges::find(Ids, frame.id) != std::end(Ids) || tellsTimes(frame) || isAboutLoudness(frame) ||
           isCalled(frame, {"ITUNSMPB", "CUESHEET"});
}

/// Returns whether a frame is valid for the same sound in any encoding.
bool holdsForSameSound(const Cid3Tag &frame) { return tellsTimes(frame) || isAboutLoudness(frame); }

} // namespace

QVariantList QMid3Converter::listOf(const Frames &frames) {
    QVariantList list;
    for (const Cid3Tag &frame : frames) {
        const QString name = QString::fromLatin1(platform::lettersOf(frame.id));
        list += QVariantMap{{"type", '\'' + name + '\''},
                            {"data", frame.data},
                            {"flags", qint64(frame.flags)},
                            {"version", qint64(frame.version)}};
    }
    return list;
}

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
    Frames &frames = tag.tags;
    QVariantMap said;
    for (const auto &[id, key] : Keys)
        if (const QString text = id == Year ? yearOf(frames) : textOf(frames, id); !text.isEmpty())
            said[key] = text;
    readArtwork(frames, said);
    // A frame is left out if it would be written in the same way from the keys, and is the only one of its
    // kind.
    Frames written;
    putTags(written, said, tag.version);
    const Frames all = frames;
    std::erase_if(frames, [&](const Cid3Tag &frame) {
        return std::ranges::count(all, frame.id, &Cid3Tag::id) == 1 &&
               std::ranges::any_of(written, [&](const Cid3Tag &other) {
                   return frame.id == other.id && frame.data == other.data && frame.flags == other.flags;
               });
    });
    if (const QString encoder = textOf(frames, Encoder); !encoder.isEmpty())
        said["QMEncoder"] = encoder;
    takePrivate(frames, said);
    if (!said.contains(key::Markers))
        readChapters(frames, said);
    said[UnknownTags] = listOf(frames);
    metadata.insert(said);
    if (hasFrame(metadata, TimedLyrics))
        notePart(metadata, FilePart::TimedLyrics);
    if (std::ranges::any_of(frames, [](const Cid3Tag &frame) { return isCalled(frame, {"CUESHEET"}); }))
        notePart(metadata, FilePart::CueSheet);
}

QByteArray QMid3Converter::dataFromTags(const QVariantMap &metadata) const {
    Cid3Header header; // contains the name of the editor
    header.version = _version;
    Frames &frames = header.tags;
    if (metadata.contains(UnknownTags)) {
        Frames others = framesOf(metadata[UnknownTags].toList(), _version);
        if (_isNewSound)
            std::erase_if(others, [isSame = metadata[SameSound].toBool()](const Cid3Tag &frame) {
                return isAboutSound(frame) && !(isSame && holdsForSameSound(frame));
            });
        else
            frames.clear();
        frames.insert(frames.end(), others.begin(), others.end());
    }
    putTags(frames, metadata, _version);

    const Markers markers = markersIn(metadata);
    const double rate = metadata[key::MarkerRate].toDouble();
    if (markers.empty() || rate >= 1) {
        Markers chapters = QMMarkerList::scaledMarkers(markers, InMilliseconds / std::max(rate, 1.0));
        for (QMMarker &chapter : chapters)
            chapter = {chapter.name, chapter.position, 0, 0, linkIn(chapter.notes)};
        putChapters(frames, chapters, {_version, std::llround(_length * InMilliseconds), _isNewSound});
    }
    if (!markers.empty() && _keepsMarkers)
        putPrivate(frames, markers, metadata[key::MarkerRate]);

    CIOHandle stream;
    header.DumpToStream(stream);
    return stream.GetDatas();
}

void QMid3Converter::replaceMarkers(QVariantMap &metadata, Markers markers) {
    for (const QMMarker &chapter : markersIn(metadata))
        if (const auto marker = std::ranges::find(markers, chapter.name, &QMMarker::name);
            marker != markers.end())
            marker->notes.insert(linkIn(chapter.notes));
    setMarkers(metadata, markers);
}

void QMid3Converter::moveMarkers(QVariantMap &metadata, double rate) {
    const double original = metadata[key::MarkerRate].toDouble();
    metadata[key::MarkerRate] = rate;
    if (metadata.contains(key::Markers) && original >= 1 && std::abs(original - rate) >= 1e-4 * rate)
        setMarkers(metadata, QMMarkerList::scaledMarkers(markersIn(metadata), rate / original));
}

int QMid3Converter::versionOf(const QVariantMap &metadata) {
    const Frames frames = framesOf(metadata[UnknownTags].toList(), 3);
    return frames.empty() ? 3 : frames.front().version;
}

QVariantMap QMid3Converter::withUnknownTags(QVariantMap metadata, const QVariantMap &ofFile) {
    metadata[UnknownTags] = ofFile.value(UnknownTags, QVariantList());
    return metadata;
}

QString QMid3Converter::genreWithNumber(int number) {
    return genreSetting("QMGenreList").value(genreSetting("QMIndexList").indexOf(number)).toString();
}

std::optional<int> QMid3Converter::numberOfGenre(const QString &genre) {
    const QVariant number = genreSetting("QMIndexList").value(genreSetting("QMGenreList").indexOf(genre));
    return number.isValid() ? std::optional(number.toInt()) : std::nullopt;
}

void QMid3Converter::removeFrames(QVariantMap &metadata,
                                  const std::function<bool(const Cid3Tag &)> &isRemoved) {
    Frames frames = framesOf(metadata[UnknownTags].toList(), 3);
    if (std::erase_if(frames, isRemoved) > 0)
        metadata[UnknownTags] = listOf(frames);
}

bool QMid3Converter::hasFrame(const QVariantMap &metadata, quint32 id) {
    const Frames frames = framesOf(metadata[UnknownTags].toList(), 3);
    return std::ranges::find(frames, id, &Cid3Tag::id) != frames.end();
}

bool QMid3Converter::hasChapterPictures(const QVariantMap &metadata) {
    return !markersIn(metadata).empty() && haveChapterPictures(framesOf(metadata[UnknownTags].toList(), 3));
}

QStringList QMid3Converter::textKeys() {
    QStringList keys;
    for (const Key &key : Keys)
        keys += key.key;
    return keys;
}

bool QMid3Converter::hasTags(const QVariantMap &metadata) {
    return !artworkIn(metadata).isNull() || !metadata[UnknownTags].toList().isEmpty() ||
           std::ranges::any_of(markersIn(metadata),
                               [](const QMMarker &marker) { return !linkIn(marker.notes).isEmpty(); }) ||
           std::ranges::any_of(textKeys(),
                               [&](const QString &key) { return !metadata[key].toString().isEmpty(); });
}
