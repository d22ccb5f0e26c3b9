#include "plugins/shared/OggComments.h"

#include "framework/base/CIOHandle.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "platform/base/Errors.h"
#include "plugins/shared/OggPages.h"

#include <algorithm>
#include <cerrno>
#include <numeric>
#include <optional>

using platform::Result;

namespace {

constexpr char Vorbis[] = "\3vorbis", Opus[] = "OpusTags";

/// The packets before the sound, which end at the end of a page. In a film, there are other streams between
/// them.
struct Headers {
    int serial = 0; ///< of the sound stream
    std::vector<QByteArray> packets;
    int pages = 0;
    /// Pages of other streams, before and after the first page of the sound stream.
    QByteArray before, between;
    std::vector<FilePart> others;
};

constexpr const char *Sounds[] = {"\1vorbis", "OpusHead", FlacInOgg};

/// Returns the kind of another stream by its first bytes.
std::optional<FilePart> partFrom(QByteArrayView beginning) {
    constexpr std::pair<const char *, FilePart> Parts[] = {
        {"\x80theora", FilePart::Picture},   {"BBCD", FilePart::Picture},
        {"OVP80", FilePart::Picture},        {"\x80kate", FilePart::Subtitles},
        {"\1vorbis", FilePart::OtherSounds}, {"OpusHead", FilePart::OtherSounds},
    };
    for (const auto &[name, part] : Parts)
        if (beginning.startsWith(name))
            return part;
    return {};
}

/// Returns whether all header packets are there. Vorbis has three, Opus has two, and FLAC marks the last one.
bool areComplete(const std::vector<QByteArray> &packets) {
    if (packets.size() < 2)
        return false;
    if (packets.front().startsWith(FlacInOgg))
        return packets.back().isEmpty() || packets.back()[0] & 0x80;
    return packets.size() == (packets[1].startsWith(Vorbis) ? 3 : 2);
}

QByteArrayView bodyOf(const ogg_page &page) { return {page.body, page.body_len}; }

bool beginsSound(const ogg_page &page) {
    return ogg_page_bos(&page) &&
           std::ranges::any_of(Sounds, [&](const char *name) { return bodyOf(page).startsWith(name); });
}

/// Stores a page of another stream. Returns false if its pictures have begun, because no headers can follow.
bool keepOther(const ogg_page &page, Headers &headers) {
    QByteArray &pages = headers.pages == 0 ? headers.before : headers.between;
    pages.append(reinterpret_cast<const char *>(page.header), page.header_len).append(bodyOf(page));
    if (const auto part = ogg_page_bos(&page) ? partFrom(bodyOf(page)) : std::nullopt)
        headers.others.push_back(*part);
    return ogg_page_granulepos(&page) <= 0;
}

/// Reads the headers at the start of a file.
std::optional<Headers> readHeaders(OggPages &pages) {
    Headers headers;
    std::optional<OggStream> stream;
    for (ogg_page page; pages.next(page);) {
        if (!stream && beginsSound(page))
            stream.emplace(headers.serial = ogg_page_serialno(&page));
        if (!stream || ogg_page_serialno(&page) != headers.serial) {
            if (!keepOther(page, headers))
                return {};
            continue;
        }
        headers.pages++;
        ogg_stream_pagein(&*stream, &page);
        ogg_packet packet;
        while (!areComplete(headers.packets) && ogg_stream_packetout(&*stream, &packet) == 1)
            headers.packets.emplace_back(reinterpret_cast<char *>(packet.packet), packet.bytes);
        if (areComplete(headers.packets))
            return stream->lacing_returned == stream->lacing_fill ? std::optional(headers) : std::nullopt;
    }
    return {};
}

void write(const ogg_page &page, CFile &file) {
    file.WriteData(page.header, page.header_len);
    file.WriteData(page.body, page.body_len);
}

/// Returns the number of pages written.
int writeHeaders(Headers &headers, CFile &file) {
    std::vector<QByteArray> &packets = headers.packets;
    OggStream stream(headers.serial);
    int pages = 0;
    file.WriteData(headers.before.constData(), headers.before.size());
    for (size_t i = 0; i < packets.size(); i++) {
        ogg_packet packet = {reinterpret_cast<unsigned char *>(packets[i].data()),
                             packets[i].size(),
                             i == 0,
                             0,
                             0,
                             ogg_int64_t(i)};
        ogg_stream_packetin(&stream, &packet);
        const bool isLastOfPage = i == 0 || i + 1 == packets.size();
        for (ogg_page page; isLastOfPage && ogg_stream_flush(&stream, &page) != 0; pages++)
            write(page, file);
        if (i == 0)
            file.WriteData(headers.between.constData(), headers.between.size());
    }
    return pages;
}

void setNumber(ogg_page &page, long number) {
    for (int i = 0; i < 4; i++)
        page.header[18 + i] = uchar(number >> 8 * i);
    ogg_page_checksum_set(&page);
}

/// Returns an empty array for other kinds of files.
QByteArray nameOfComments(const std::vector<QByteArray> &packets) {
    for (const char *name : {Vorbis, Opus})
        if (packets[1].startsWith(name))
            return name;
    return {};
}

std::optional<OggSound> soundFrom(const std::vector<QByteArray> &packets,
                                  const std::vector<FilePart> &others = {}) {
    const QByteArray name = nameOfComments(packets);
    if (name.isEmpty())
        return {};
    CIOHandle from(packets[0]);
    from.SetNumberType(CStream::LittleEndian);
    quint32 rate;
    from.SetMarker(12);
    from >> rate;
    return OggSound{double(rate), CommentBlock::fromBytes(packets[1].mid(name.size())).comments, others};
}

} // namespace

bool isOggOf(QByteArrayView beginning, QByteArrayView codec) {
    constexpr qsizetype HeaderBytes = 27, FlagsAt = 5;
    constexpr char IsFirst = 2;
    while (beginning.startsWith("OggS") && beginning.size() > HeaderBytes && beginning[FlagsAt] & IsFirst) {
        const qsizetype segments = quint8(beginning[HeaderBytes - 1]);
        const QByteArrayView sizes =
            beginning.sliced(HeaderBytes).first(std::min(segments, beginning.size() - HeaderBytes));
        const auto bytes = std::accumulate(sizes.begin(), sizes.end(), HeaderBytes + segments,
                                           [](qsizetype sum, char size) { return sum + quint8(size); });
        if (beginning.sliced(std::min(beginning.size(), HeaderBytes + segments)).startsWith(codec))
            return true;
        beginning = beginning.sliced(std::min(beginning.size(), bytes));
    }
    return false;
}

std::optional<OggSound> OggSound::read(const QString &path) {
    CFile file(CFileRec(path), CFile::ReadOnly);
    OggPages pages(file);
    const std::optional<Headers> headers = readHeaders(pages);
    return headers ? soundFrom(headers->packets, headers->others) : std::nullopt;
}

Result<> copyWithComments(const QString &path, const QString &copy, platform::FileType type,
                          const std::function<VorbisComments(const OggSound &)> &change,
                          const std::function<bool(double)> &progress) {
    const auto changeSecond = [&](std::vector<QByteArray> &packets) {
        const std::optional<OggSound> sound = soundFrom(packets);
        if (!sound)
            return false;
        const QByteArray name = nameOfComments(packets);
        const CommentBlock block{CommentBlock::fromBytes(packets[1].mid(name.size())).encoder,
                                 change(*sound)};
        packets[1] = name + block.bytes() + (name == Vorbis ? "\1" : "");
        return true;
    };
    return copyOggWithHeaders(path, copy, type, changeSecond, progress);
}

Result<> copyOggWithHeaders(const QString &path, const QString &copy, platform::FileType type,
                            const std::function<bool(std::vector<QByteArray> &)> &change,
                            const std::function<bool(double)> &progress) {
    CFile from(CFileRec(path), CFile::ReadOnly), to(CFileRec(copy, type), CFile::ReadWrite);
    OggPages pages(from);
    std::optional<Headers> headers = readHeaders(pages);
    if (!headers || !change(headers->packets))
        return platform::errorWithCode(ENOTSUP);

    // Damaged pages stay as they are: without them, the gap wouldn't be recognised any more.
    CFile damaged(CFileRec(path), CFile::ReadOnly);
    damaged.SetMarker(pages.position());
    const auto copyDamaged = [&](int64_t end) {
        return copyBytes(damaged, end - damaged.GetMarker(), to, [](double) { return false; });
    };
    ogg_page page;
    int added = writeHeaders(*headers, to) - headers->pages;
    while (pages.next(page)) {
        if (Result<> copied = copyDamaged(pages.position() - page.header_len - page.body_len); !copied)
            return copied;
        damaged.SetMarker(pages.position());
        const bool isSound = ogg_page_serialno(&page) == headers->serial;
        if (isSound && ogg_page_bos(&page)) // another file follows the first one
            added = 0;
        if (isSound && added)
            setNumber(page, ogg_page_pageno(&page) + added);
        write(page, to);
        if (progress(double(from.GetMarker()) / double(from.GetStreamLength())))
            return platform::Error::cancelled();
    }
    if (Result<> copied = copyDamaged(from.GetStreamLength()); !copied)
        return copied;
    to.CloseFile();
    for (CFile *file : {&from, &to})
        if (Result<> result = resultOf(*file); !result)
            return result;
    return {};
}
