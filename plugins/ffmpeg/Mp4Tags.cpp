/// The tags of MPEG-4 files and QuickTime films, which are read and written by TagLib.

#include "framework/base/CFile.h"
#include "framework/base/CIOHandle.h"
#include "framework/formats/Artwork.h"
#include "framework/formats/FileParts.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/OtherTags.h"
#include "framework/formats/PictureBlock.h"
#include "framework/formats/SameSound.h"
#include "framework/services/QMProcessing.h"
#include "platform/system/Files.h"
#include "plugins/ffmpeg/AtomDepth.h"
#include "plugins/ffmpeg/FileTags.h"
#include "plugins/ffmpeg/FilmStill.h"
#include "plugins/ffmpeg/MarkerChapters.h"
#include "plugins/ffmpeg/Mp4Tracks.h"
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
using TagLib::MP4::CoverArtList;
using TagLib::MP4::Item;
using TagLib::MP4::ItemMap;
using TagLib::MP4::Tag;

namespace {

constexpr char Cover[] = "covr", Track[] = "trkn", Tempo[] = "tmpo";
constexpr char Markers[] = "----:com.velmora.pro:Markers", BitRate[] = "----:com.velmora.pro:Bitrate";
constexpr char Gapless[] = "----:com.apple.iTunes:iTunSMPB";

constexpr struct {
    const char *key, *item;
} Texts[] = {{key::Title, "\251nam"},
             {key::Artist, "\251ART"},
             {key::Album, "\251alb"},
             {key::AlbumArtist, "aART"},
             {key::Comment, "\251cmt"},
             {key::Composer, "\251wrt"},
             {key::Copyright, "cprt"},
             {key::Lyrics, "\251lyr"},
             {key::Year, "\251day"},
             {key::Producer, "\251prd"},
             {key::Conductor, "\251con"},
             {key::Description, "desc"},
             {key::Publisher, "\251pub"},
             {key::Genre, "\251gen"},
             {key::Grouping, "\251grp"},
             {key::PodcastUrl, "purl"},
             {key::Isrc, "----:com.apple.iTunes:ISRC"}};

QString textOf(const ItemMap &items, const char *name) {
    const auto item = items.find(name);
    return item == items.end() ? QString() : textFrom(item->second.toStringList());
}

/// Returns the number of a track or a disc, with the total number if it is known.
QString numberOf(const ItemMap &items, const char *name) {
    const auto item = items.find(name);
    if (item == items.end())
        return {};
    const auto [number, count] = item->second.toIntPair();
    return count > 0    ? QString("%1/%2").arg(number).arg(count)
           : number > 0 ? QString::number(number)
                        : QString();
}

QString trackOf(const ItemMap &items) { return numberOf(items, Track); }

QString tempoOf(const ItemMap &items) {
    const auto item = items.find(Tempo);
    return item == items.end() || item->second.toInt() == 0 ? QString()
                                                            : QString::number(item->second.toInt());
}

CoverArtList coversIn(const ItemMap &items) {
    const auto item = items.find(Cover);
    return item == items.end() ? CoverArtList() : item->second.toCoverArtList();
}

QByteArray coverIn(const ItemMap &items) {
    const CoverArtList covers = coversIn(items);
    return covers.isEmpty() ? QByteArray() : bytesFrom(covers.front().data());
}

CoverArt coverWith(const QByteArray &file) {
    return CoverArt(file.startsWith("\xFF\xD8") ? CoverArt::JPEG : CoverArt::PNG, bytesFor(file));
}

// Items are stored in the metadata as a file without sound.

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

/// Returns whether an item is only valid for one encoding of the sound.
bool isAboutSound(const TagLib::String &name) {
    const QString upper = textFrom(name).toUpper();
    for (const char *part :
         {"ITUNSMPB", "ITUNNORM", "REPLAYGAIN_", "R128_", "ENCODING PARAMS", "\251TOO", "CUESHEET"})
        if (upper.contains(QString::fromLatin1(part)))
            return true;
    return name == Markers || name == BitRate;
}

// Texts without a metadata key, with their names in other kinds of files.

// The names of other programs' items consist of "----", the program's address, a colon and a name.

constexpr char OwnText[] = "----:", Common[] = "com.apple.iTunes:", Disc[] = "disk",
               DiscName[] = "DISCNUMBER";
enum class Value { Text, Yes, Byte, Number };
constexpr struct OwnItem {
    const char *item, *name;
    Value value = Value::Text;
} OwnItems[] = {{"soar", "ARTISTSORT"},
                {"soaa", "ALBUMARTISTSORT"},
                {"soal", "ALBUMSORT"},
                {"sonm", "TITLESORT"},
                {"soco", "COMPOSERSORT"},
                {"cpil", "COMPILATION", Value::Yes},
                {"\251wrk", "WORK"},
                {"\251mvn", "MOVEMENTNAME"},
                {"ldes", "PODCASTDESC"},
                {"pcst", "PODCAST", Value::Yes},
                {"catg", "PODCASTCATEGORY"},
                {"keyw", "PODCASTKEYWORDS"},
                {"egid", "PODCASTID"},
                {"tvsh", "TVSHOW"},
                {"sosn", "TVSHOWSORT"},
                {"tvnn", "TVNETWORK"},
                {"tven", "TVEPISODEID"},
                {"tvsn", "TVSEASON", Value::Number},
                {"tves", "TVEPISODE", Value::Number},
                {"stik", "ITUNESMEDIATYPE", Value::Byte},
                {"rtng", "ITUNESADVISORY", Value::Byte}};

QStringList textsOf(const Item &item, Value value) {
    const auto number = [](int number) {
        return number ? QStringList(QString::number(number)) : QStringList();
    };
    QStringList texts;
    switch (value) {
    case Value::Yes:
        return number(item.toBool());
    case Value::Byte:
        return number(item.toByte());
    case Value::Number:
        return number(item.toInt());
    case Value::Text:
        for (const TagLib::String &text : item.toStringList())
            texts += textFrom(text);
    }
    return texts;
}

Item itemFrom(const QStringList &texts, Value value) {
    const int number = texts.value(0).toInt();
    switch (value) {
    case Value::Yes:
        return Item(number != 0);
    case Value::Byte:
        return Item(static_cast<unsigned char>(number));
    case Value::Number:
        return Item(number);
    case Value::Text:
        break;
    }
    TagLib::StringList list;
    for (const QString &text : texts)
        list.append(textFor(text));
    return Item(list);
}

bool hasKey(const TagLib::String &item) {
    return std::ranges::any_of(Texts, [&](const auto &text) { return item == text.item; });
}

/// Returns the name of another program's text, or an empty text for other items.
QString nameOf(const TagLib::String &item) {
    const QString name = textFrom(item);
    return name.startsWith(OwnText) ? name.mid(qstrlen(OwnText)).remove(Common) : QString();
}

/// Stores the pictures in the form of Ogg and FLAC files.
void readPictures(const ItemMap &items, QVariantMap &metadata) {
    QStringList pictures;
    for (const CoverArt &cover : coversIn(items)) {
        PictureBlock block;
        block.type = 0; // any picture other than a cover
        block.mimeType = cover.format() == CoverArt::JPEG ? "image/jpeg" : "image/png";
        block.file = bytesFrom(cover.data());
        pictures += QString::fromLatin1(block.bytes().toBase64());
    }
    if (pictures.size() > 1)
        setOwnText(metadata, PictureText, pictures.mid(1));
}

void readOwnTexts(const ItemMap &items, QVariantMap &metadata) {
    const auto put = [&](const QString &name, const QStringList &texts) {
        if (!texts.isEmpty())
            setOwnText(metadata, name, texts);
    };
    if (const QString disc = numberOf(items, Disc); !disc.isEmpty())
        put(DiscName, {disc});
    for (const auto &[item, name, value] : OwnItems)
        if (items.contains(item))
            put(name, textsOf(items[item], value));
    for (const auto &[name, item] : items)
        if (const QString called = nameOf(name);
            !called.isEmpty() && !hasKey(name) && (!isAboutSound(name) || tellsLoudness(called)))
            put(called, textsOf(item, Value::Text));
    if (items.contains("----:com.apple.iTunes:CUESHEET"))
        notePart(metadata, FilePart::CueSheet);
    readPictures(items, metadata);
}

/// Returns whether a text was removed from the metadata.
bool isRemoved(const TagLib::String &name, const Item &item, const QVariantMap &metadata) {
    const QString called = nameOf(name);
    return !called.isEmpty() && !hasKey(name) && !textsOf(item, Value::Text).isEmpty() &&
           !ownTexts(metadata).contains(called);
}

/// Adds texts that come from a file of another kind.
void addOwnTexts(Tag &tag, const QVariantMap &metadata) {
    for (const auto &[name, texts] : ownTexts(metadata).asKeyValueRange()) {
        const QString common = name.toUpper(); // in other files, these names may be in small letters
        const auto known = std::ranges::find(OwnItems, common, [](const OwnItem &own) { return own.name; });
        const bool isDisc = common == DiscName;
        const TagLib::String item = isDisc                        ? TagLib::String(Disc)
                                    : known != std::end(OwnItems) ? TagLib::String(known->item)
                                    : name.contains(':')          ? textFor(OwnText + name)
                                                                  : textFor(OwnText + (Common + name));
        const QString number = texts.value(0);
        const bool isOfOtherSound = tellsLoudness(name) && !metadata[SameSound].toBool();
        if (name == PictureText || isOfOtherSound || tag.itemMap().contains(item))
            continue;
        if (isDisc)
            tag.setItem(item, Item(number.section('/', 0, 0).toInt(), number.section('/', 1, 1).toInt()));
        else
            tag.setItem(item, itemFrom(texts, known != std::end(OwnItems) ? known->value : Value::Text));
    }
}

/// Adds pictures from such a file behind the cover.
void addPictures(Tag &tag, const QVariantMap &metadata) {
    const QStringList pictures = ownTexts(metadata)[PictureText];
    const auto artwork = artworkIn(metadata);
    if (pictures.isEmpty() || artwork.isNull() || coversIn(tag.itemMap()).size() > 1)
        return;
    CoverArtList covers;
    covers.append(coverWith(fileOfArtwork(artwork)));
    for (const QString &picture : pictures)
        covers.append(coverWith(PictureBlock::fromBytes(QByteArray::fromBase64(picture.toLatin1())).file));
    tag.setItem(Cover, covers);
}

// Writing

void put(Tag &tag, const char *name, const QString &text) {
    if (text.isEmpty())
        tag.removeItem(name);
    else
        tag.setItem(name, TagLib::StringList(textFor(text)));
}

void putNumbers(Tag &tag, const QVariantMap &metadata) {
    if (const QString track = metadata[key::Track].toString(); track != trackOf(tag.itemMap())) {
        const int number = track.section('/', 0, 0).toInt(), count = track.section('/', 1, 1).toInt();
        number || count ? tag.setItem(Track, Item(number, count)) : tag.removeItem(Track);
    }
    if (const QString tempo = metadata[key::Beats].toString(); tempo != tempoOf(tag.itemMap())) {
        const int beats = qRound(tempo.toDouble());
        beats ? tag.setItem(Tempo, Item(beats)) : tag.removeItem(Tempo);
    }
}

/// Replaces only the first picture.
void putCover(Tag &tag, const QImage &artwork) {
    CoverArtList covers = coversIn(tag.itemMap());
    if (artwork.isNull() || isFilmStill(artwork)) {
        if (!covers.isEmpty())
            tag.removeItem(Cover);
        return;
    }
    const QByteArray file = fileOfArtwork(artwork);
    if (file == coverIn(tag.itemMap()))
        return;
    if (!covers.isEmpty())
        covers.erase(covers.begin());
    covers.prepend(coverWith(file));
    tag.setItem(Cover, covers);
}

/// Items whose value hasn't changed keep their exact form.
void putTags(Tag &tag, const QVariantMap &metadata) {
    for (const auto &[key, item] : Texts)
        if (const QString text = metadata[key].toString(); text != textOf(tag.itemMap(), item))
            put(tag, item, text);
    putNumbers(tag, metadata);
    putCover(tag, artworkIn(metadata));
    put(tag, Markers, exactMarkers(markersIn(metadata), metadata[key::MarkerRate].toDouble()));
}

/// Films may also have titles in an older place, which some programs prefer.
bool isOlderText(const Mp4Atom &atom) {
    const auto letters = platform::lettersOf(atom.type);
    return std::ranges::any_of(Texts, [&](const auto &text) {
        return text.item[0] == '\251' && std::ranges::equal(letters, std::string_view(text.item));
    });
}

// Phones and cameras store the place of a recording, their own name and other facts in a list with names.
// TagLib would destroy it if it lies where the tags are.

constexpr char FactLists[] = "QMRecordingFactLists"; // a key of the metadata: these lists, as in the file

/// Returns false if ffmpeg has written titles and such among the facts, which users may change or remove.
bool holdsFacts(const Mp4Atom &atom) {
    constexpr int StartBytes = 32, HeadBytes = 8; // each name follows its size and "mdta"
    if (atom.type != fourChars("meta") || !atom.content.left(StartBytes).contains("mdta"))
        return false;
    for (qsizetype at = atom.content.indexOf("mdta"); at >= 4; at = atom.content.indexOf("mdta", at + 4)) {
        const auto size = qsizetype(numberAt<quint32>(atom.content, int(at - 4)));
        if (size > HeadBytes && isProbedTag(QString::fromLatin1(atom.content.mid(at + 4, size - HeadBytes))))
            return false;
    }
    return true;
}

/// Adds the facts before the tags, which so take precedence.
void addFacts(Mp4Atom &movie, const std::vector<Mp4Atom> &atoms) {
    for (const Mp4Atom &atom : atoms)
        if (holdsFacts(atom))
            movie.atoms.insert(std::ranges::find(movie.atoms, mp4::Tags, &Mp4Atom::type), atom);
}

QByteArray factListsIn(const Mp4Atom &movie) {
    QByteArray lists;
    for (const Mp4Atom &atom : movie.atoms)
        lists += atom.type == mp4::Tags ? factListsIn(atom) : holdsFacts(atom) ? atom.bytes() : QByteArray();
    return lists;
}

/// Sets the languages that ffmpeg doesn't write into QuickTime films, because it only knows old codes there.
void setLanguages(Mp4Atom &movie, const QStringList &languages) {
    constexpr quint16 Unknown = 0x7FFF;
    auto language = languages.begin();
    for (Mp4Atom &track : movie.atoms) {
        if (track.type != mp4::Track || language == languages.end())
            continue;
        const QByteArray letters = (language++)->toLatin1();
        Mp4Atom *header = track.find({mp4::Media, fourChars("mdhd")});
        const int place = header && header->content.startsWith('\1') ? 32 : 20;
        if (header && letters.size() == 3 && numberAt<quint16>(header->content, place) == Unknown)
            setNumberAt(header->content, place,
                        quint16((letters[0] & 31) << 10 | (letters[1] & 31) << 5 | (letters[2] & 31)));
    }
}

/// Lets TagLib change the tags in a file that contains nothing else, and copies them back into the head.
Result<> changeTags(Mp4Head &head, const QVariantMap &metadata, const std::function<void(Tag &)> &prepare) {
    Mp4Atom &movie = head.movie();
    if (const Mp4Atom *old = movie.find({mp4::Tags})) {
        addFacts(movie, std::vector(old->atoms));
        std::erase_if(movie.find({mp4::Tags})->atoms, holdsFacts);
    }
    Mp4Atom *place = movie.find({mp4::Tags});
    Mp4Atom tags{mp4::Movie};
    if (place)
        tags.atoms = {*place};
    const ByteVector start = atom("ftyp", ByteVector("M4A \0\0\0\0", 8));
    ByteVectorStream stream(start + bytesFor(tags.bytes()));
    {
        TagLib::MP4::File file(&stream, false);
        if (!file.isValid())
            return cannotWriteTags();
        prepare(*file.tag());
        putTags(*file.tag(), metadata);
        if (!file.save())
            return cannotWriteTags();
    }
    constexpr int HeaderBytes = 8;
    tags = Mp4Atom::from(tags.type, bytesFrom(*stream.data()).mid(start.size() + HeaderBytes));
    if (place && !tags.atoms.empty())
        *place = tags.atoms.front();
    else
        movie.atoms.insert(movie.atoms.end(), tags.atoms.begin(), tags.atoms.end());
    return {};
}

QImage coverFor(const QVariantMap &metadata) {
    const auto artwork = artworkIn(metadata);
    return isFilmStill(artwork) ? QImage() : artwork;
}

class Mp4Tags : public FileTags {
public:
    explicit Mp4Tags(bool showsCover) : _showsCover(showsCover) {}

    Extent read(const QString &path, const Media &media, double rate, QVariantMap &metadata) const override {
        const ItemMap items = itemsOf(path);
        for (const auto &[key, item] : Texts)
            if (const QString text = textOf(items, item); !text.isEmpty())
                metadata[key] = text;
        for (const auto &[key, text] : {std::pair(key::Track, trackOf(items)), {key::Beats, tempoOf(items)}})
            if (!text.isEmpty())
                metadata[key] = text;
        if (const QImage cover = artworkFromFile(coverOf(items, path, media)); !cover.isNull())
            metadata[key::Artwork] = cover;
        const auto markers = markersFromChapters(media.chapters, rate, textOf(items, Markers));
        setMarkers(metadata, markers);
        noteData(path, media, metadata);
        const std::optional<Mp4Head> head = Mp4Head::of(path);
        if (const QByteArray lists = head ? factListsIn(head->movie()) : QByteArray(); !lists.isEmpty())
            metadata[FactLists] = lists;
        ItemMap kept = items;
        if (coversIn(items).size() < 2)
            kept.erase(Cover);
        if (!kept.isEmpty())
            metadata[Kept] = fileWith(kept);
        readOwnTexts(items, metadata);
        Extent extent = extentFromGapless(textOf(items, Gapless));
        if (!head || skipsStart(*head, media))
            extent.first = 0;
        extent.bitRate = textOf(items, BitRate).toInt();
        return extent;
    }

    Result<> add(const QString &path, const QVariantMap &metadata, const Extent &extent) const override {
        std::optional<Mp4Head> head = Mp4Head::of(path);
        if (!head)
            return cannotWriteTags();
        const auto keep = [&](Tag &tag) {
            for (const auto &[name, item] : ItemMap(tag.itemMap()))
                tag.removeItem(name);
            for (const auto &[name, item] : itemsIn(metadata[Kept].toByteArray()))
                if (!isAboutSound(name) && !isRemoved(name, item, metadata))
                    tag.setItem(name, item);
            addOwnTexts(tag, metadata);
            addPictures(tag, metadata);
            put(tag, "\251too", "Velmora Pro");
            put(tag, BitRate, extent.bitRate > 0 ? QString::number(extent.bitRate) : QString());
        };
        if (Result<> changed = changeTags(*head, metadata, keep); !changed)
            return changed;
        setLanguages(head->movie(), metadata[MediaKind::Languages].toStringList());
        const QString film = metadata[key::Film].toString();
        if (!hasFilm(*head)) {
            if (_showsCover)
                setCoverTrack(*head, coverFor(metadata), head->seconds());
        } else if (const std::optional<Mp4Head> old = Mp4Head::of(film)) {
            addDataTracks(*head, *old, film);
        }
        addFacts(head->movie(), Mp4Atom::from(mp4::Tags, metadata[FactLists].toByteArray()).atoms);
        return head->write(path, path, [](double) { return false; });
    }

    Result<> copy(const QString &path, const QString &copy, const QVariantMap &metadata,
                  const QVariantMap &old, QMProcessing &task) const override {
        std::optional<Mp4Head> head = Mp4Head::of(path);
        if (!head || isTooDeep(path)) // otherwise the tags couldn't be read again
            return cannotWriteTags();
        if (Mp4Atom *texts = head->movie().find({mp4::Tags}))
            std::erase_if(texts->atoms, isOlderText);
        if (Result<> changed = changeTags(*head, metadata, [](Tag &) {}); !changed)
            return changed;
        const bool newMarkers = markersIn(metadata) != markersIn(old),
                   newCover = _showsCover && coverFor(metadata) != coverFor(old) && !hasFilm(*head);
        double seconds = head->seconds();
        if ((newMarkers || newCover) && seconds == 0) // only the fragments contain the duration
            if (const Result<Media> media = Media::read(path, task))
                seconds = media->seconds;
        if (newMarkers)
            setChapters(*head, markersIn(metadata), std::max(metadata[key::MarkerRate].toDouble(), 1.0),
                        seconds);
        if (newCover)
            setCoverTrack(*head, coverFor(metadata), seconds);
        return head->write(path, copy, [&](double done) { return task.progressTask(done); });
    }

private:
    static QByteArray coverOf(const ItemMap &items, const QString &path, const Media &media) {
        const auto isCover = [](const Media::Stream &stream) { return stream.isCover; };
        if (const QByteArray cover = coverIn(items);
            !cover.isEmpty() || std::ranges::none_of(media.streams, isCover))
            return cover;
        const std::optional<Mp4Head> head = Mp4Head::of(path);
        return head ? coverTrackOf(*head, path) : QByteArray();
    }

    /// Returns whether ffmpeg skips the frames before the sound. Without an edit list, it finds their number
    /// in the tags, but only for the last track.
    static bool skipsStart(const Mp4Head &head, const Media &media) {
        return media.sounds().front().first > 0 ||
               std::ranges::any_of(head.movie().atoms, [](const Mp4Atom &atom) {
                   return Mp4Head::kindOf(atom) == fourChars("soun") && atom.find({mp4::Edits});
               });
    }

    /// Notes that data of a camera will be lost if it is stored in fragments.
    static void noteData(const QString &path, const Media &media, QVariantMap &metadata) {
        if (!media.hasPicture() || std::ranges::none_of(media.streams, &Media::Stream::isOwnData))
            return;
        const std::optional<Mp4Head> head = Mp4Head::of(path);
        if (head && head->movie().find({fourChars("mvex")}))
            notePart(metadata, FilePart::Data);
    }

    const bool _showsCover;
};

} // namespace

std::unique_ptr<FileTags> mp4Tags(bool showCover) { return std::make_unique<Mp4Tags>(showCover); }
