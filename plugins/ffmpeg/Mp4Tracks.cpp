/*
 * Edits the atom tree of an MP4 or QuickTime head in memory, so that a file with sound can carry
 * chapters, data tracks taken from a film, and a cover. For a new track, a Content gathers the
 * descriptions, lengths and sizes, trackOf turns it into atoms modelled on the first sound track,
 * and Mp4Head::addTrack takes these with the samples as one block. Data tracks are copied from the
 * film and adjusted instead. The chapter references between tracks also tell pictures of chapters
 * from films and covers, so removing chapters has to leave the references to pictures in place.
 */
#include "plugins/ffmpeg/Mp4Tracks.h"

#include "framework/formats/Artwork.h"
#include "plugins/ffmpeg/MarkerChapters.h"

#include <QBuffer>
#include <algorithm>
#include <cmath>
#include <limits>

using platform::fourChars;

namespace {

constexpr quint32 Sound = fourChars("soun"), Picture = fourChars("vide"), Text = fourChars("text");
constexpr quint32 ChapterTracks = fourChars("chap"), ShortChapters = fourChars("chpl");

/// The content of a new track.
struct Content {
    quint32 kind;
    const char *name;
    Mp4Atom header, description;
    double rate = 1;                     ///< time units per second for the lengths
    // Both lists need the same number of values, as tableOf writes the count of each into a
    // different atom.
    std::vector<quint32> lengths, sizes; ///< one value for each sample
    quint32 flags = 0;
    QSize size = {};
};

// Rounds to the nearest integer and keeps the result in 32 bits: negative values become 0, and
// values that are too large become the maximum instead of wrapping around.
quint32 numberFrom(double value) {
    return quint32(std::clamp(std::round(value), 0.0, double(std::numeric_limits<quint32>::max())));
}

// The pointers lead into the movie's own list of atoms, so use them before a track is added or
// removed, and collect them again afterwards.
std::vector<Mp4Atom *> tracksOf(Mp4Head &head, quint32 kind) {
    std::vector<Mp4Atom *> tracks;
    for (Mp4Atom &atom : head.movie().atoms)
        if (atom.type == mp4::Track && Mp4Head::kindOf(atom) == kind)
            tracks.push_back(&atom);
    return tracks;
}

/// Returns whether a track has the form of QuickTime films, which contain more data in some places, and texts
/// with their lengths.
bool isQuickTime(const Mp4Atom &track) {
    // The four bytes after version and flags hold this type in QuickTime files, while MP4 files
    // have zero there.
    return numberAt<quint32>(track.contentOf({mp4::Media, mp4::Handler}), 4) == fourChars("mhlr");
}

// QuickTime expects the name with its length in a byte before it, MP4 expects a zero byte after
// it. The name must therefore be shorter than 256 bytes.
QByteArray handlerOf(const Content &content, bool quickTime) {
    const QByteArray name(content.name);
    return packed(quint32(0), quickTime ? fourChars("mhlr") : 0, content.kind, quint32(0), quint32(0),
                  quint32(0)) +
           (quickTime ? char(name.size()) + name : name + '\0');
}

// Describes all samples as a single chunk. The atom with the chunk's place is left out here, as
// the place depends on where the samples end up in the file.
Mp4Atom tableOf(const Content &content) {
    // The second zero in the sizes is the common size of all samples; zero means that a list with
    // one size for each sample follows.
    QByteArray lengths = packed(quint32(0), quint32(content.lengths.size())),
               sizes = packed(quint32(0), quint32(0), quint32(content.sizes.size()));
    // Each sample gets its own entry with a count of 1, even if neighbours are equally long: 5000
    // and 7000 become (1, 5000), (1, 7000).
    for (const quint32 length : content.lengths)
        lengths += packed(quint32(1), length);
    for (const quint32 size : content.sizes)
        sizes += packed(size);
    return {
        mp4::Table,
        {},
        {{mp4::Descriptions, packed(quint32(0), quint32(1)) + content.description.bytes()},
         {fourChars("stts"), lengths},
         {mp4::Chunks, packed(quint32(0), quint32(1), quint32(1), quint32(content.sizes.size()), quint32(1))},
         {mp4::Sizes, sizes}}};
}

/// Creates a track in the same form as the track of the file's sound.
Mp4Atom trackOf(const Content &content, const Mp4Head &head, const Mp4Atom &sound) {
    // The sum is a double, so that many long samples can't overflow it before numberFrom limits
    // the result.
    double length = 0;
    for (const quint32 each : content.lengths)
        length += each;
    const QByteArray none(8, 0);
    const QByteArray matrix = packed(quint32(1 << 16), quint64(0), quint32(0), quint32(1 << 16), quint64(0),
                                     quint32(0), quint32(1 << 30));
    Mp4Atom info{mp4::MediaInfo, {}, {content.header}};
    // The data references come from the sound, as the sample descriptions point to them by index.
    // A second handler at this level is copied only if the sound has one.
    for (const quint32 where : {mp4::Handler, fourChars("dinf")})
        if (const Mp4Atom *same = sound.find({mp4::Media, mp4::MediaInfo, where}))
            info.atoms.push_back(*same);
    info.atoms.push_back(tableOf(content));
    // The track header counts in the film's time units, the media header in the track's own. A
    // length of 90,000 at a rate of 1000 is 90 seconds, which becomes 54,000 in the track header
    // if the head's rate is 600.
    return {mp4::Track,
            {},
            {{mp4::TrackHeader,
              packed(content.flags, quint64(0), head.nextNumber(), quint32(0),
                     numberFrom(length / content.rate * head.rate())) +
                  none + none + matrix +
                  packed(quint32(content.size.width() << 16), quint32(content.size.height() << 16))},
             {mp4::Media,
              {},
              {{fourChars("mdhd"), packed(quint32(0), quint64(0), numberFrom(content.rate),
                                          numberFrom(length), quint16(0x55C4), quint16(0))},
               {mp4::Handler, handlerOf(content, isQuickTime(sound))},
               info}}}};
}

// Chapters are stored twice: as a track of texts, to which the other tracks refer, and as a list, for players
// that don't support such a track.

/// Returns the tracks to which another one refers for its chapters: texts, and pictures for them.
QList<quint32> chapterTracksOf(const Mp4Atom &track) {
    const QByteArray list = track.contentOf({mp4::References, ChapterTracks});
    QList<quint32> tracks;
    // The list consists of 32-bit track numbers; an incomplete number at its end is ignored.
    for (qsizetype place = 0; place + 4 <= list.size(); place += 4)
        tracks += numberAt<quint32>(list, place);
    return tracks;
}

// Replaces the whole list of chapter tracks. An empty list removes it, and also the atom for
// references if no other kind of reference is left in it.
void setChapterTracks(Mp4Atom &track, const QList<quint32> &numbers) {
    QByteArray list;
    for (const quint32 number : numbers)
        list += packed(number);
    // The new atom goes behind the first one, the track header in tracks made here, so the track
    // must not be empty. It is looked up again below because the insertion can move the atoms.
    if (!track.find({mp4::References}))
        track.atoms.insert(track.atoms.begin() + 1, {mp4::References});
    Mp4Atom &references = *track.find({mp4::References});
    references.remove(ChapterTracks);
    if (!list.isEmpty())
        references.atoms.push_back({ChapterTracks, list});
    if (references.atoms.empty())
        track.remove(mp4::References);
}

// A number appears once for each track that refers to it, so the result can contain duplicates.
QList<quint32> allChapterTracks(const Mp4Head &head) {
    QList<quint32> tracks;
    for (const Mp4Atom &atom : head.movie().atoms)
        tracks += chapterTracksOf(atom);
    return tracks;
}

// Pictures of chapters stay, together with the references to them. Without these, hasFilm would
// take them for a film, or coverTrackIn would take a single one for the cover.
void removeChapters(Mp4Head &head) {
    const QList<quint32> tracks = allChapterTracks(head);
    QList<quint32> texts;
    for (const Mp4Atom &atom : head.movie().atoms)
        if (atom.type == mp4::Track && tracks.contains(Mp4Head::numberOf(atom)) &&
            Mp4Head::kindOf(atom) != Picture)
            texts += Mp4Head::numberOf(atom);
    // The numbers were collected first because removing a track changes the list that the loop
    // above walks through.
    for (const quint32 text : texts)
        head.removeTrack(text);
    for (Mp4Atom &atom : head.movie().atoms)
        if (QList<quint32> left = chapterTracksOf(atom); !left.isEmpty()) {
            // If a track referred to a text 3 and a picture 4, only 4 is left.
            left.removeIf([&](quint32 number) { return texts.contains(number); });
            setChapterTracks(atom, left);
        }
    if (Mp4Atom *tags = head.movie().find({mp4::Tags}))
        tags->remove(ShortChapters);
}

// Shortens the text by UTF-16 units but measures it in UTF-8 bytes. Two letters of two bytes each
// with a limit of 3 leave one letter, not one and a half.
QByteArray cutTo(qsizetype bytes, QString text) {
    while (text.toUtf8().size() > bytes)
        text.chop(1);
    return text.toUtf8();
}

void addChapterTrack(Mp4Head &head, const QMMarkerList::Markers &chapters, double rate, double seconds) {
    // The end of the last chapter, in the units of the positions. It is at least one unit after
    // the last start, so that this chapter never gets an empty length. The list must not be empty
    // here, which setChapters ensures.
    const double most = std::max(seconds * rate, double(chapters.back().position) + 1);
    // Lengths are in milliseconds if the numbers would be too large otherwise.
    const double scale = most <= std::numeric_limits<quint32>::max() ? 1 : 1000 / rate;
    Content content{
        .kind = Text,
        .name = "Chapters",
        .header = {fourChars("gmhd"),
                   QByteArray::fromHex("00000018676d696e000000000040800080008000000000000000002c7465"
                                       "787400010000000000000000000000000000000100000000000000000000"
                                       "0000000040000000")},
        .description = {Text,
                        QByteArray::fromHex("000000000000000100000001000000000000000000000000000000000000"
                                            "00010000000000000000000d667461620001000100")},
        .rate = rate * scale};
    QByteArray samples;
    // The samples follow each other without gaps from the start of the track, so the chapters are
    // at the right times only if they are sorted and the first one starts at 0.
    for (size_t i = 0; i < chapters.size(); i++) {
        // The largest length that fits into the 16 bits in front of the text.
        constexpr int MostBytes = 65'535;
        const QByteArray name = cutTo(MostBytes, chapters[i].name);
        // The number in front counts only the text, while the size of the sample includes
        // everything: a name of 5 bytes gives 2 + 5 + 12 = 19 bytes.
        const QByteArray sample = packed(quint16(name.size())) + name +
                                  packed(quint32(12), fourChars("encd"), quint32(0x100)); // Unicode
        const double end = i + 1 < chapters.size() ? double(chapters[i + 1].position) : most;
        // Rounds the start and the end instead of the difference, so that errors don't add up.
        // Ends at 21.4 and 42.8 give the lengths 21 and 22, which still sum up to 43.
        content.lengths.push_back(
            numberFrom(std::round(end * scale) - std::round(double(chapters[i].position) * scale)));
        content.sizes.push_back(quint32(sample.size()));
        samples += sample;
    }
    // Without a sound there is no track to take the form from. The short list is still written, as
    // setChapters adds it separately.
    const std::vector<Mp4Atom *> sounds = tracksOf(head, Sound);
    if (sounds.empty())
        return;
    // Read before the references change, so that pictures which serve as chapters don't get
    // chapters themselves.
    const QList<quint32> referred = allChapterTracks(head);
    // trackOf asks for the next number again, so no track may be added between these lines, or the
    // references would point to the wrong one.
    const quint32 number = head.nextNumber();
    const Mp4Atom track = trackOf(content, head, *sounds.front());
    for (const quint32 kind : {Sound, Picture})
        for (Mp4Atom *other : tracksOf(head, kind))
            if (!referred.contains(Mp4Head::numberOf(*other)))
                setChapterTracks(*other, QList{number} + chapterTracksOf(*other));
    // Added last, as the loop above still uses pointers into the list of tracks.
    head.addTrack(track, samples);
}

void addShortChapters(Mp4Head &head, const QMMarkerList::Markers &chapters, double rate) {
    // Both the number of chapters and the length of a name are stored in one byte. Further
    // chapters are left out here but are still in the track of texts.
    constexpr size_t Most = 255;
    const size_t count = std::min(chapters.size(), Most);
    QByteArray list = packed(quint32(1 << 24), quint32(0), quint8(count));
    for (size_t i = 0; i < count; i++) {
        const QByteArray name = cutTo(Most, chapters[i].name);
        // Times are in units of 100 nanoseconds: position 72,000 at a rate of 48,000 is 1.5
        // seconds, stored as 15,000,000.
        list +=
            packed(quint64(std::llround(double(chapters[i].position) / rate * 1e7)), quint8(name.size())) +
            name;
    }
    if (!head.movie().find({mp4::Tags}))
        head.movie().atoms.push_back({mp4::Tags});
    // This adds a list without looking for an older one, so removeChapters has to run first.
    head.movie().find({mp4::Tags})->atoms.push_back({ShortChapters, list});
}

// Data

bool isData(const Mp4Atom &atom) {
    // Kinds that aren't listed count as data, including unknown ones.
    constexpr quint32 Others[] = {Sound,
                                  Picture,
                                  Text,
                                  fourChars("sbtl"),
                                  fourChars("subt"),
                                  fourChars("subp"),
                                  fourChars("clcp"),
                                  fourChars("hint"),
                                  fourChars("tmcd")}; // the track of time codes, which ffmpeg creates again
    return atom.type == mp4::Track && std::ranges::find(Others, Mp4Head::kindOf(atom)) == std::end(Others);
}

/// Converts the times of a track to the time units of its film.
void scaleTimes(Mp4Atom &track, double scale) {
    // Atoms whose first byte, the version, is 1 have 64-bit times, which also moves the fields
    // behind them. Hence there is one offset for each form.
    const auto change = [&](QByteArray &bytes, qsizetype narrow, qsizetype wide) {
        if (bytes.startsWith('\1'))
            setNumberAt(bytes, wide, quint64(double(numberAt<quint64>(bytes, wide)) * scale));
        else
            setNumberAt(bytes, narrow, numberFrom(numberAt<quint32>(bytes, narrow) * scale));
    };
    change(track.find({mp4::TrackHeader})->content, 20, 28);
    if (Mp4Atom *edits = track.find({mp4::Edits, fourChars("elst")})) {
        // An entry starts with its length in film units, the only value to convert. The start
        // within the media that follows it is in the track's own units, like the media header, and
        // must stay as it is.
        const int entry = edits->content.startsWith('\1') ? 20 : 12;
        for (qsizetype place = 8; place + entry <= edits->content.size(); place += entry)
            change(edits->content, place, place);
    }
}

// The cover

bool isStill(const Mp4Atom &track) {
    // Behind version, count and the size of the first entry, its type is at byte 12.
    const QByteArray description =
        track.contentOf({mp4::Media, mp4::MediaInfo, mp4::Table, mp4::Descriptions});
    const auto codec = numberAt<quint32>(description, 12);
    constexpr char JpegInMp4[] = "\x0D\x6C\x11"; // the code of JPEG pictures in the descriptions
    // A still has exactly one sample. Since "mp4v" is also the type of real films, the bytes of
    // the decoder description have to decide there. Both forms written by pictureDescription are
    // recognized, so a cover made here can be found and replaced later.
    return Mp4Head::kindOf(track) == Picture &&
           numberAt<quint32>(track.contentOf({mp4::Media, mp4::MediaInfo, mp4::Table, mp4::Sizes}), 8) == 1 &&
           (codec == fourChars("jpeg") || (codec == fourChars("mp4v") && description.contains(JpegInMp4)));
}

/// Returns the picture track of a sound without any film, or null if there is none.
const Mp4Atom *coverTrackIn(const Mp4Head &head) {
    if (hasFilm(head))
        return nullptr;
    const QList<quint32> chapters = allChapterTracks(head);
    // A picture for a single chapter has the same form as a cover; only the reference to it shows
    // the difference.
    const auto cover = std::ranges::find_if(head.movie().atoms, [&](const Mp4Atom &atom) {
        return atom.type == mp4::Track && isStill(atom) && !chapters.contains(Mp4Head::numberOf(atom));
    });
    return cover == head.movie().atoms.end() ? nullptr : &*cover;
}

QByteArray jpegOf(const QImage &picture) {
    // A file that already is a JPEG, recognized by its first two bytes, is used unchanged, which
    // avoids another loss of quality.
    if (const QByteArray file = fileOfArtwork(picture); file.startsWith("\xFF\xD8"))
        return file;
    constexpr int Quality = 90;
    QBuffer buffer;
    picture.save(&buffer, "JPEG", Quality);
    return buffer.data();
}

Mp4Atom pictureDescription(QSize size, bool quickTime) {
    // The '\1' completes a 16-bit index of 1, which selects the first of the data references that
    // trackOf copies from the sound.
    const QByteArray picture = QByteArray(7, 0) + '\1' + QByteArray(16, 0) +
                               packed(quint16(size.width()), quint16(size.height()), quint32(72 << 16),
                                      quint32(72 << 16), quint32(0), quint16(1)) +
                               QByteArray(32, 0) + packed(quint16(24), quint16(0xFFFF));
    if (quickTime)
        return {fourChars("jpeg"), picture};
    const Mp4Atom decoder{fourChars("esds"), QByteArray::fromHex("00000000031500010004"
                                                                 "0d6c110000000000000000000000060102")};
    return {fourChars("mp4v"), picture + decoder.bytes()};
}

} // namespace

// Old chapters are removed in any case, so markers that yield no chapters clear them.
void setChapters(Mp4Head &head, const QMMarkerList::Markers &markers, double rate, double seconds) {
    removeChapters(head);
    const QMMarkerList::Markers chapters = asChapters(markers);
    if (chapters.empty())
        return;
    addChapterTrack(head, chapters, rate, seconds);
    addShortChapters(head, chapters, rate);
}

void addDataTracks(Mp4Head &head, const Mp4Head &film, const QString &path) {
    const std::vector<Mp4Atom *> pictures = tracksOf(head, Picture);
    // The number is kept instead of the pointer, which may not survive the tracks added below.
    // Zero means that there is no picture, as it isn't a valid track number.
    const quint32 picture = pictures.empty() ? 0 : Mp4Head::numberOf(*pictures.front());
    for (const Mp4Atom &atom : film.movie().atoms) {
        const QByteArray samples = isData(atom) ? film.samplesOf(atom, path) : QByteArray();
        if (samples.isEmpty())
            continue;
        Mp4Atom track = atom;
        // With a rate of 48,000 here and 1000 in the film, a length of 2000 becomes 96,000. This
        // needs to be done before the track is added, as its header still counts in the film's
        // units.
        scaleTimes(track, head.rate() / film.rate());
        Mp4Head::setNumber(track, head.nextNumber());
        // The references contain track numbers of the film, which can belong to entirely different
        // tracks here.
        track.remove(mp4::References);
        if (picture) // the data describes the picture
            track.atoms.insert(track.atoms.begin() + 1,
                               {mp4::References, {}, {{fourChars("cdsc"), packed(picture)}}});
        Mp4Atom &table = *track.find({mp4::Media, mp4::MediaInfo, mp4::Table});
        const auto count = numberAt<quint32>(table.contentOf({mp4::Sizes}), 8);
        // The old places, with 32 or 64 bits, apply to the film's file. The samples are now one
        // block, so a single chunk with all of them replaces the old division.
        for (const quint32 places : {mp4::Places, mp4::WidePlaces})
            table.remove(places);
        table.find({mp4::Chunks})->content = packed(quint32(0), quint32(1), quint32(1), count, quint32(1));
        head.addTrack(track, samples);
    }
}

// Stills and pictures of chapters don't count, so a sound with only a cover has no film.
bool hasFilm(const Mp4Head &head) {
    const QList<quint32> chapters = allChapterTracks(head);
    return std::ranges::any_of(head.movie().atoms, [&](const Mp4Atom &atom) {
        return atom.type == mp4::Track && Mp4Head::kindOf(atom) == Picture && !isStill(atom) &&
               !chapters.contains(Mp4Head::numberOf(atom));
    });
}

QByteArray coverTrackOf(const Mp4Head &head, const QString &path) {
    const Mp4Atom *track = coverTrackIn(head);
    return track ? head.samplesOf(*track, path) : QByteArray();
}

// A null image only removes the old cover.
void setCoverTrack(Mp4Head &head, const QImage &cover, double seconds) {
    if (const Mp4Atom *old = coverTrackIn(head))
        head.removeTrack(Mp4Head::numberOf(*old));
    // Collected after the removal, which would make earlier pointers useless.
    const std::vector<Mp4Atom *> sounds = tracksOf(head, Sound);
    if (cover.isNull() || sounds.empty())
        return;
    const QByteArray file = jpegOf(cover);
    // The only sample lasts as long as the sound, but at least one unit: 180.5 seconds at a rate
    // of 600 are 108,300.
    const Content content{.kind = Picture,
                          .name = "Cover",
                          .header = {fourChars("vmhd"), packed(quint32(1), quint64(0))},
                          .description = pictureDescription(cover.size(), isQuickTime(*sounds.front())),
                          .rate = head.rate(),
                          .lengths = {std::max(numberFrom(seconds * head.rate()), 1U)},
                          .sizes = {quint32(file.size())},
                          .flags = 3, // the track is visible
                          .size = cover.size()};
    head.addTrack(trackOf(content, head, *sounds.front()), file);
}
