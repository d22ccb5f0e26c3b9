/// Tags of MPEG-4 files and QuickTime films, which TagLib reads and writes.

#include "framework/base/CFile.h"
#include "framework/base/CIOHandle.h"
#include "framework/formats/Artwork.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/services/QMProcessing.h"
#include "platform/system/Files.h"
#include "plugins/ffmpeg/AtomDepth.h"
#include "plugins/ffmpeg/FileTags.h"
#include "plugins/ffmpeg/FilmStill.h"
#include "plugins/ffmpeg/MarkerChapters.h"
#include "plugins/ffmpeg/TagTexts.h"

#include <algorithm>
#include <string_view>
#include <taglib/mp4file.h>
#include <taglib/tbytevectorstream.h>

using platform::fourChars;
using platform::Result;
using TagLib::ByteVector;
using TagLib::ByteVectorStream;
using TagLib::MP4::CoverArt;
using TagLib::MP4::Item;
using TagLib::MP4::ItemMap;
using TagLib::MP4::Tag;

namespace {

constexpr char Cover[] = "covr", Track[] = "trkn", Tempo[] = "tmpo";
constexpr char Markers[] = "----:com.velmora.pro:Markers";
constexpr char Gapless[] = "----:com.apple.iTunes:iTunSMPB";

constexpr struct {
    const char *key, *item;
} Texts[] = {{"QMTitle", "\251nam"},
             {"QMArtist", "\251ART"},
             {"QMAlbum", "\251alb"},
             {"QMAlbumArtist", "aART"},
             {"QMComment", "\251cmt"},
             {"QMComposer", "\251wrt"},
             {"QMCopyright", "cprt"},
             {"QMLyrics", "\251lyr"},
             {"QMYear", "\251day"},
             {"QMProducer", "\251prd"},
             {"QMConductor", "\251con"},
             {"QMDescription", "desc"},
             {"QMPublisher", "\251pub"},
             {"QMGenre", "\251gen"},
             {"QMGrouping", "\251grp"},
             {"QMPodcastURL", "purl"},
             {"QMISRC", "----:com.apple.iTunes:ISRC"}};

QString textOf(const ItemMap &items, const char *name) {
    const auto item = items.find(name);
    return item == items.end() ? QString() : textFrom(item->second.toStringList());
}

QString trackOf(const ItemMap &items) {
    const auto item = items.find(Track);
    if (item == items.end())
        return {};
    const auto [number, count] = item->second.toIntPair();
    return count > 0    ? QString("%1 / %2").arg(number).arg(count)
           : number > 0 ? QString::number(number)
                        : QString();
}

QString tempoOf(const ItemMap &items) {
    const auto item = items.find(Tempo);
    return item == items.end() || item->second.toInt() == 0 ? QString()
                                                            : QString::number(item->second.toInt());
}

QByteArray coverIn(const ItemMap &items) {
    const auto item = items.find(Cover);
    if (item == items.end() || item->second.toCoverArtList().isEmpty())
        return {};
    return bytesFrom(item->second.toCoverArtList().front().data());
}

// Items in metadata: a file without sound has them.

ByteVector atom(const char *type, const ByteVector &content) {
    return ByteVector::fromUInt(content.size() + 8) + ByteVector(type, 4) + content;
}

QByteArray fileWith(const ItemMap &items) {
    ByteVectorStream stream(atom("ftyp", ByteVector("M4A \0\0\0\0", 8)) + atom("moov", ByteVector()));
    TagLib::MP4::File file(&stream, false);
    for (const auto &[name, item] : items)
        file.tag()->setItem(name, item);
    file.save();
    return bytesFrom(*stream.data());
}

ItemMap itemsIn(const QByteArray &bytes) {
    if (CIOHandle atoms(bytes); bytes.isEmpty() || nestsTooDeep(atoms))
        return {};
    ByteVectorStream stream(bytesFor(bytes));
    const TagLib::MP4::File file(&stream, false);
    return file.isValid() ? file.tag()->itemMap() : ItemMap();
}

bool isTooDeep(const QString &path) {
    CFile atoms(CFileRec(path), CFile::ReadOnly);
    return nestsTooDeep(atoms);
}

ItemMap itemsOf(const QString &path) {
    if (isTooDeep(path))
        return {};
    const TagLib::MP4::File file(platform::systemPath(path).constData(), false);
    return file.isValid() ? file.tag()->itemMap() : ItemMap();
}

/// What holds for one encoded sound alone.
bool isAboutSound(const TagLib::String &name) {
    const QString upper = textFrom(name).toUpper();
    for (const char *part : {"ITUNSMPB", "ITUNNORM", "REPLAYGAIN_", "R128_", "ENCODING PARAMS", "\251TOO"})
        if (upper.contains(QString::fromLatin1(part)))
            return true;
    return name == Markers;
}

// Writing

void put(Tag &tag, const char *name, const QString &text) {
    if (text.isEmpty())
        tag.removeItem(name);
    else
        tag.setItem(name, TagLib::StringList(textFor(text)));
}

void putNumbers(Tag &tag, const QVariantMap &metadata) {
    if (const QString track = metadata["QMTrack"].toString(); track != trackOf(tag.itemMap())) {
        const int number = track.section('/', 0, 0).toInt(), count = track.section('/', 1, 1).toInt();
        number || count ? tag.setItem(Track, Item(number, count)) : tag.removeItem(Track);
    }
    if (const QString tempo = metadata["QMBeats"].toString(); tempo != tempoOf(tag.itemMap())) {
        const int beats = qRound(tempo.toDouble());
        beats ? tag.setItem(Tempo, Item(beats)) : tag.removeItem(Tempo);
    }
}

/// Other pictures than the first stay with it.
void putCover(Tag &tag, const QImage &artwork) {
    if (artwork.isNull() || isFilmStill(artwork)) {
        if (!coverIn(tag.itemMap()).isEmpty())
            tag.removeItem(Cover);
        return;
    }
    const QByteArray file = fileOfArtwork(artwork);
    if (file == coverIn(tag.itemMap()))
        return;
    const auto format = file.startsWith("\xFF\xD8") ? CoverArt::JPEG : CoverArt::PNG;
    TagLib::MP4::CoverArtList covers;
    covers.append(CoverArt(format, bytesFor(file)));
    tag.setItem(Cover, covers);
}

/// What has the same value as before stays as it is written.
void putTags(Tag &tag, const QVariantMap &metadata) {
    for (const auto &[key, item] : Texts)
        if (const QString text = metadata[key].toString(); text != textOf(tag.itemMap(), item))
            put(tag, item, text);
    putNumbers(tag, metadata);
    putCover(tag, metadata["QMArtwork"].value<QImage>());
    put(tag, Markers, exactMarkers(markersIn(metadata), metadata["QMOriginalSampleRate"].toDouble()));
}

// Films may have titles in an older place, too, which some programs prefer.

/// Calls a function for each atom in a range of a file: its type, and where its content lies.
template <class Function>
void forEachAtom(CFile &file, int64_t start, int64_t end, const Function &function) {
    while (start + 8 <= end) {
        file.SetMarker(start);
        quint32 size, type;
        quint64 wideSize = 0;
        file >> size >> type;
        if (size == 1)
            file >> wideSize;
        const int64_t content = file.GetMarker();
        const int64_t next = size == 0 ? end : start + int64_t(size == 1 ? wideSize : size);
        if (next < content || next > end)
            return;
        function(type, content, next);
        start = next;
    }
}

bool isOlderText(quint32 type) {
    const auto letters = platform::lettersOf(type);
    return std::ranges::any_of(Texts, [&](const auto &text) {
        return text.item[0] == '\251' && std::ranges::equal(letters, std::string_view(text.item));
    });
}

void hideOlderTexts(CFile &file) {
    const auto hide = [&](quint32 type, int64_t content, int64_t) {
        if (!isOlderText(type))
            return;
        file.SetMarker(content - 4);
        file << fourChars("free");
    };
    forEachAtom(file, 0, file.GetStreamLength(), [&](quint32 outer, int64_t start, int64_t end) {
        if (outer == fourChars("moov"))
            forEachAtom(file, start, end, [&](quint32 type, int64_t from, int64_t to) {
                if (type == fourChars("udta"))
                    forEachAtom(file, from, to, hide);
            });
    });
}

class Mp4Tags : public FileTags {
public:
    Extent read(const QString &path, const Media &media, double rate, QVariantMap &metadata) const override {
        const ItemMap items = itemsOf(path);
        for (const auto &[key, item] : Texts)
            if (const QString text = textOf(items, item); !text.isEmpty())
                metadata[key] = text;
        for (const auto &[key, text] : {std::pair("QMTrack", trackOf(items)), {"QMBeats", tempoOf(items)}})
            if (!text.isEmpty())
                metadata[key] = text;
        if (const QImage cover = artworkFromFile(coverIn(items)); !cover.isNull())
            metadata["QMArtwork"] = cover;
        const auto markers = markersFromChapters(media.chapters, rate, textOf(items, Markers));
        metadata["QMMarkerList"] = platform::archivedValue(std::make_shared<QMMarkerList>(markers));
        ItemMap kept = items;
        kept.erase(Cover);
        if (!kept.isEmpty())
            metadata[Kept] = fileWith(kept);
        return {0, extentFromGapless(textOf(items, Gapless)).frames}; // ffmpeg leaves out what is before it
    }

    Result<> add(const QString &path, const QVariantMap &metadata,
                 std::optional<Extent> extent) const override {
        return change(path, metadata, [&](Tag &tag) {
            for (const auto &[name, item] : ItemMap(tag.itemMap()))
                tag.removeItem(name);
            for (const auto &[name, item] : itemsIn(metadata[Kept].toByteArray()))
                if (!extent || !isAboutSound(name))
                    tag.setItem(name, item);
            if (extent)
                put(tag, "\251too", "Velmora Pro");
        });
    }

    Result<> copy(const QString &path, const QString &copy, const QVariantMap &metadata,
                  QMProcessing &task) const override {
        if (Result<> copied = copyWhole(path, copy, task); !copied)
            return copied;
        {
            CFile file(CFileRec(copy), CFile::ReadWrite);
            hideOlderTexts(file);
        }
        return change(copy, metadata, [](Tag &) {});
    }

private:
    static Result<> change(const QString &path, const QVariantMap &metadata,
                           const std::function<void(Tag &)> &prepare) {
        if (isTooDeep(path))
            return cannotWriteTags();
        const QByteArray name = platform::systemPath(path);
        TagLib::MP4::File file(name.constData(), false);
        if (!file.isValid())
            return cannotWriteTags();
        prepare(*file.tag());
        putTags(*file.tag(), metadata);
        if (Result<> room = makeRoomForTags(path, fileWith(file.tag()->itemMap()).size()); !room)
            return room;
        const bool saved = file.save();
        const TagLib::MP4::File written(name.constData(), false);
        if (!saved || !written.isValid() || written.tag()->itemMap().size() != file.tag()->itemMap().size())
            return cannotWriteTags();
        return {};
    }
};

} // namespace

std::unique_ptr<FileTags> mp4Tags() { return std::make_unique<Mp4Tags>(); }
