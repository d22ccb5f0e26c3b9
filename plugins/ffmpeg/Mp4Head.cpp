#include "plugins/ffmpeg/Mp4Head.h"

#include "framework/base/CFile.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "platform/base/Errors.h"
#include "plugins/ffmpeg/FileTags.h"

#include <QFile>
#include <algorithm>
#include <limits>

using platform::fourChars;
using platform::Result;

constexpr quint32 Fragment = fourChars("moof"), FragmentList = fourChars("mfra");
constexpr int HeaderBytes = 8;

std::optional<Mp4Head> Mp4Head::of(const QString &path) {
    constexpr int64_t MostBytes = 1 << 30;
    CFile file(CFileRec(path), CFile::ReadOnly);
    const int64_t length = file.GetStreamLength();
    Mp4Head head;
    bool isKnown = false;
    for (int64_t start = 0; start + HeaderBytes <= length;) {
        file.SetMarker(start);
        quint32 size = 0, type = 0;
        quint64 wideSize = 0;
        file >> size >> type;
        if (size == 1)
            file >> wideSize;
        const int64_t content = file.GetMarker(), whole = int64_t(size == 1 ? wideSize : size);
        const bool isWhole = size != 0 && whole >= content - start && whole <= length - start;
        const int64_t end = isWhole ? start + whole : length;
        if (type == mp4::Movie && !isKnown && end - content <= MostBytes) {
            head._movie = Mp4Atom::from(type, file.ReadBytes(end - content));
            isKnown = true;
        } else if (type == mp4::Movie) {
            type = 0; // only the first head counts
        }
        head._parts.push_back({type, start, end});
        start = end;
    }
    if (const int64_t end = head._parts.empty() ? 0 : head._parts.back().end; end < length)
        head._parts.push_back({0, end, length});
    return isKnown && file.LastError() == 0 ? std::optional(head) : std::nullopt;
}

double Mp4Head::rate() const {
    const QByteArray header = _movie.contentOf({fourChars("mvhd")});
    return std::max(numberAt<quint32>(header, header.startsWith('\1') ? 20 : 12), 1U);
}

double Mp4Head::seconds() const {
    const QByteArray header = _movie.contentOf({fourChars("mvhd")});
    return (header.startsWith('\1') ? double(numberAt<quint64>(header, 24)) : numberAt<quint32>(header, 16)) /
           rate();
}

quint32 Mp4Head::numberOf(const Mp4Atom &track) {
    const QByteArray header = track.contentOf({mp4::TrackHeader});
    return numberAt<quint32>(header, header.startsWith('\1') ? 20 : 12);
}

void Mp4Head::setNumber(Mp4Atom &track, quint32 number) {
    if (Mp4Atom *header = track.find({mp4::TrackHeader}))
        setNumberAt(header->content, header->content.startsWith('\1') ? 20 : 12, number);
}

quint32 Mp4Head::kindOf(const Mp4Atom &track) {
    return numberAt<quint32>(track.contentOf({mp4::Media, mp4::Handler}), 8);
}

quint32 Mp4Head::nextNumber() const {
    quint32 last = 0;
    for (const Mp4Atom &atom : _movie.atoms)
        if (atom.type == mp4::Track)
            last = std::max(last, numberOf(atom));
    return last + 1;
}

void Mp4Head::addTrack(const Mp4Atom &track, const QByteArray &samples) {
    const auto last =
        std::ranges::find(_movie.atoms.rbegin(), _movie.atoms.rend(), mp4::Track, &Mp4Atom::type);
    // Without edits, ffmpeg only skips the frames before a sound if its track is the last one.
    const bool staysLast =
        last != _movie.atoms.rend() && kindOf(*last) == fourChars("soun") && !last->find({mp4::Edits});
    Mp4Atom &added = *_movie.atoms.insert(last.base() - staysLast, track);
    added.find({mp4::Media, mp4::MediaInfo, mp4::Table})
        ->atoms.push_back({mp4::WidePlaces, packed(quint32(0), quint32(1), quint64(0))});
    _samples.push_back({numberOf(track), samples});
    if (Mp4Atom *header = _movie.find({fourChars("mvhd")}))
        setNumberAt(header->content, header->content.size() - 4, nextNumber());
}

/// Returns the positions and sizes of the chunks with the samples of a track.
static std::vector<std::pair<int64_t, int64_t>> chunksOf(const Mp4Atom &track) {
    const Mp4Atom *table = track.find({mp4::Media, mp4::MediaInfo, mp4::Table});
    if (!table)
        return {};
    const QByteArray sizes = table->contentOf({mp4::Sizes}), runs = table->contentOf({mp4::Chunks}),
                     narrow = table->contentOf({mp4::Places}), wide = table->contentOf({mp4::WidePlaces});
    const auto sameSize = numberAt<quint32>(sizes, 4);
    const auto last = qsizetype(numberAt<quint32>(sizes, 8));
    const qsizetype count = narrow.isEmpty() ? (wide.size() - 8) / 8 : (narrow.size() - 8) / 4;
    std::vector<std::pair<int64_t, int64_t>> chunks;
    qsizetype run = 8, sample = 0;
    for (qsizetype chunk = 0; chunk < count; chunk++) {
        constexpr int RunBytes = 12;
        while (run + RunBytes < runs.size() && numberAt<quint32>(runs, run + RunBytes) <= chunk + 1)
            run += RunBytes;
        const qsizetype end = std::min<qsizetype>(sample + numberAt<quint32>(runs, run + 4), last);
        int64_t bytes = int64_t(sameSize) * (end - sample);
        for (; sample < end; sample++)
            bytes += sameSize ? 0 : numberAt<quint32>(sizes, 12 + 4 * sample);
        chunks.emplace_back(narrow.isEmpty() ? int64_t(numberAt<quint64>(wide, 8 + 8 * chunk))
                                             : numberAt<quint32>(narrow, 8 + 4 * chunk),
                            bytes);
    }
    return chunks;
}

void Mp4Head::removeTrack(quint32 number) {
    const auto track = std::ranges::find_if(_movie.atoms, [&](const Mp4Atom &atom) {
        return atom.type == mp4::Track && numberOf(atom) == number;
    });
    if (track == _movie.atoms.end())
        return;
    if (const auto chunks = chunksOf(*track); chunks.size() == 1)
        std::erase_if(_parts,
                      [&, start = chunks.front().first, bytes = chunks.front().second](const Part &part) {
                          return part.type == mp4::Samples && part.start + HeaderBytes == start &&
                                 part.end == start + bytes;
                      });
    _movie.atoms.erase(track);
}

QByteArray Mp4Head::samplesOf(const Mp4Atom &track, const QString &path) const {
    constexpr qsizetype Most = 1 << 28;
    CFile file(CFileRec(path), CFile::ReadOnly);
    QByteArray samples;
    for (const auto &[start, bytes] : chunksOf(track)) {
        file.SetMarker(start);
        samples += file.ReadBytes(std::min<int64_t>(bytes, Most - samples.size()));
    }
    return file.LastError() == 0 && samples.size() < Most ? samples : QByteArray();
}

int64_t Mp4Head::placeOf(int64_t place) const {
    auto part = std::ranges::upper_bound(_parts, place, {}, &Part::start);
    return part == _parts.begin() || place >= (--part)->end ? place : part->place + place - part->start;
}

/// Returns false if a new position doesn't fit into its field.
bool Mp4Head::moveChunks(Mp4Atom &track) const {
    Mp4Atom *table = track.find({mp4::Media, mp4::MediaInfo, mp4::Table});
    if (!table)
        return true;
    if (Mp4Atom *places = table->find({mp4::Places}))
        for (qsizetype at = 8; at < places->content.size(); at += 4) {
            const int64_t place = placeOf(numberAt<quint32>(places->content, at));
            if (place > std::numeric_limits<quint32>::max())
                return false;
            setNumberAt(places->content, at, quint32(place));
        }
    if (Mp4Atom *places = table->find({mp4::WidePlaces}))
        for (qsizetype at = 8; at < places->content.size(); at += 8)
            setNumberAt(places->content, at,
                        quint64(placeOf(int64_t(numberAt<quint64>(places->content, at)))));
    return true;
}

/// Fragments may contain the positions of their samples in the file, and a list at the end may contain those
/// of the fragments.
void Mp4Head::moveFragments(Mp4Atom &atom) const {
    for (Mp4Atom &inner : atom.atoms)
        moveFragments(inner);
    QByteArray &bytes = atom.content;
    const auto move = [&](qsizetype at) {
        setNumberAt(bytes, at, quint64(placeOf(int64_t(numberAt<quint64>(bytes, at)))));
    };
    if (atom.type == fourChars("tfhd") && numberAt<quint32>(bytes, 0) & 1)
        move(8);
    if (atom.type != fourChars("tfra"))
        return;
    const bool isWide = bytes.startsWith('\1');
    const auto lengths = numberAt<quint32>(bytes, 8);
    const int entry = (isWide ? 16 : 8) + 3 + int((lengths >> 4 & 3) + (lengths >> 2 & 3) + (lengths & 3));
    for (qsizetype at = 16; at + entry <= bytes.size(); at += entry)
        if (isWide)
            move(at + 8);
        else
            setNumberAt(bytes, at + 4, quint32(placeOf(numberAt<quint32>(bytes, at + 4))));
}

/// Returns the new samples, followed by the head with their positions, or an empty array if a position
/// doesn't fit into its field.
QByteArray Mp4Head::bytesAt(int64_t headPlace) {
    QByteArray bytes;
    std::vector<std::pair<quint32, int64_t>> places;
    for (const auto &[track, samples] : _samples) {
        places.emplace_back(track, headPlace + bytes.size() + HeaderBytes);
        bytes += Mp4Atom{mp4::Samples, samples}.bytes();
    }
    for (Mp4Atom &track : _movie.atoms) {
        if (track.type != mp4::Track)
            continue;
        const auto added = std::ranges::find(places, numberOf(track), &std::pair<quint32, int64_t>::first);
        if (added != places.end())
            setNumberAt(track.find({mp4::Media, mp4::MediaInfo, mp4::Table, mp4::WidePlaces})->content, 8,
                        quint64(added->second));
        else if (!moveChunks(track))
            return {};
    }
    return bytes + _movie.bytes();
}

Result<> Mp4Head::copyPart(const Part &part, CFile &from, CFile &to,
                           const std::function<bool(double)> &progress) const {
    from.SetMarker(part.start);
    if (part.type != Fragment && part.type != FragmentList)
        return copyBytes(from, part.size(), to, progress);
    QByteArray bytes = from.ReadBytes(part.size());
    Mp4Atom atom = Mp4Atom::from(part.type, bytes.mid(HeaderBytes));
    moveFragments(atom);
    if (const QByteArray moved = atom.bytes(); moved.size() == bytes.size())
        bytes = moved;
    to.WriteData(bytes.constData(), bytes.size());
    return resultOf(to);
}

Result<> Mp4Head::write(const QString &path, const QString &copy,
                        const std::function<bool(double)> &progress) const {
    Mp4Head head = *this;
    int64_t size = head._movie.bytes().size(), length = 0, headPlace = 0;
    for (const auto &[track, samples] : _samples)
        size += samples.size() + HeaderBytes;
    for (Part &part : head._parts) {
        part.place = length;
        if (part.type == mp4::Movie)
            headPlace = length;
        length += part.type == mp4::Movie ? size : part.size();
    }
    const QByteArray bytes = head.bytesAt(headPlace);
    const bool isSame = path == copy;
    if (bytes.isEmpty() || (isSame && _parts.back().type != mp4::Movie))
        return cannotWriteTags();

    CFile from(CFileRec(path), CFile::ReadOnly), to(CFileRec(copy), CFile::ReadWrite);
    if (!from.IsValid())
        return resultOf(from);
    to.ExpectData(isSame ? bytes.size() : length);
    for (const Part &part : head._parts) {
        to.SetMarker(part.place);
        if (part.type == mp4::Movie)
            to.WriteData(bytes.constData(), bytes.size());
        else if (!isSame)
            if (Result<> copied = head.copyPart(
                    part, from, to,
                    [&](double done) {
                        return progress((double(part.place) + done * double(part.size())) / double(length));
                    });
                !copied)
                return copied;
    }
    to.CloseFile();
    if (Result<> written = resultOf(to); !written)
        return written;
    return isSame && !QFile::resize(copy, length) ? Result<>(cannotWriteTags()) : Result<>();
}
