#include "plugins/shared/OggComments.h"

#include "framework/base/CIOHandle.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "platform/base/Errors.h"
#include "plugins/shared/OggPages.h"

#include <algorithm>
#include <cerrno>
#include <optional>

using platform::Result;

namespace {

constexpr char Vorbis[] = "\3vorbis", Opus[] = "OpusTags";

/// The packets before the sound, which end with a page.
struct Headers {
    int serial = 0; ///< of their stream
    std::vector<QByteArray> packets;
    int pages = 0;
};

/// Vorbis has three, Opus two. FLAC marks the last one.
bool areComplete(const std::vector<QByteArray> &packets) {
    if (packets.size() < 2)
        return false;
    if (packets.front().startsWith(FlacInOgg))
        return packets.back().isEmpty() || packets.back()[0] & 0x80;
    return packets.size() == (packets[1].startsWith(Vorbis) ? 3 : 2);
}

/// Of a file from its start on.
std::optional<Headers> readHeaders(OggPages &pages) {
    ogg_page page;
    if (!pages.next(page))
        return {};
    Headers headers{ogg_page_serialno(&page), {}};
    OggStream stream(headers.serial);
    do {
        headers.pages++;
        if (ogg_stream_pagein(&stream, &page) != 0) // it belongs to another stream
            return {};
        ogg_packet packet;
        while (!areComplete(headers.packets) && ogg_stream_packetout(&stream, &packet) == 1)
            headers.packets.emplace_back(reinterpret_cast<char *>(packet.packet), packet.bytes);
        if (areComplete(headers.packets))
            return stream.lacing_returned == stream.lacing_fill ? std::optional(headers) : std::nullopt;
    } while (pages.next(page));
    return {};
}

void write(const ogg_page &page, CFile &file) {
    file.WriteData(page.header, page.header_len);
    file.WriteData(page.body, page.body_len);
}

/// Answers how many pages they take.
int writeHeaders(std::vector<QByteArray> &packets, int serial, CFile &file) {
    OggStream stream(serial);
    int pages = 0;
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
    }
    return pages;
}

void setNumber(ogg_page &page, long number) {
    for (int i = 0; i < 4; i++)
        page.header[18 + i] = uchar(number >> 8 * i);
    ogg_page_checksum_set(&page);
}

/// Empty: a file of another kind.
QByteArray nameOfComments(const std::vector<QByteArray> &packets) {
    for (const char *name : {Vorbis, Opus})
        if (packets[1].startsWith(name))
            return name;
    return {};
}

std::optional<OggSound> soundFrom(const std::vector<QByteArray> &packets) {
    const QByteArray name = nameOfComments(packets);
    if (name.isEmpty())
        return {};
    CIOHandle from(packets[0]);
    from.SetNumberType(CStream::LittleEndian);
    quint32 rate;
    from.SetMarker(12);
    from >> rate;
    return OggSound{double(rate), CommentBlock::fromBytes(packets[1].mid(name.size())).comments};
}

} // namespace

bool isOggOf(QByteArrayView beginning, QByteArrayView codec) {
    constexpr qsizetype HeaderBytes = 27;
    return beginning.startsWith("OggS") && beginning.size() > HeaderBytes &&
           beginning.sliced(std::min(beginning.size(), HeaderBytes + quint8(beginning[HeaderBytes - 1])))
               .startsWith(codec);
}

std::optional<OggSound> OggSound::read(const QString &path) {
    CFile file(CFileRec(path), CFile::ReadOnly);
    OggPages pages(file);
    const std::optional<Headers> headers = readHeaders(pages);
    return headers ? soundFrom(headers->packets) : std::nullopt;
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

    ogg_page page;
    int added = writeHeaders(headers->packets, headers->serial, to) - headers->pages;
    while (pages.next(page)) {
        if (ogg_page_bos(&page)) // another file behind the first one
            added = 0;
        if (added)
            setNumber(page, ogg_page_pageno(&page) + added);
        write(page, to);
        if (progress(double(from.GetMarker()) / double(from.GetStreamLength())))
            return platform::Error::cancelled();
    }
    to.CloseFile();
    for (CFile *file : {&from, &to})
        if (Result<> result = resultOf(*file); !result)
            return result;
    return {};
}
