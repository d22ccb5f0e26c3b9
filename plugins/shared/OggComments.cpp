#include "plugins/shared/OggComments.h"

#include "framework/base/CFile.h"
#include "framework/base/CIOHandle.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"

#include <algorithm>
#include <cerrno>
#include <ogg/ogg.h>
#include <optional>

using platform::Result;

namespace {

constexpr char Vorbis[] = "\3vorbis", Opus[] = "OpusTags";

class Pages {
public:
    explicit Pages(CFile &file) : _file(file) { ogg_sync_init(&_sync); }
    ~Pages() { ogg_sync_clear(&_sync); }
    Q_DISABLE_COPY_MOVE(Pages)

    /// No: that was the last one.
    bool next(ogg_page &page) {
        constexpr int64_t Some = 1 << 16;
        while (ogg_sync_pageout(&_sync, &page) != 1) {
            const int64_t bytes = std::min(Some, _file.GetStreamLength() - _file.GetMarker());
            if (bytes <= 0)
                return false;
            _file.ReadData(ogg_sync_buffer(&_sync, Some), bytes);
            ogg_sync_wrote(&_sync, bytes);
        }
        return true;
    }

private:
    CFile &_file;
    ogg_sync_state _sync;
};

struct Stream : ogg_stream_state {
    explicit Stream(int serial) { ogg_stream_init(this, serial); }
    ~Stream() { ogg_stream_clear(this); }
    Q_DISABLE_COPY_MOVE(Stream)
};

/// The packets before the sound, which end with a page.
struct Headers {
    int serial = 0; ///< of their stream
    std::vector<QByteArray> packets;
    int pages = 0;
};

/// Of a file from its start on.
std::optional<Headers> readHeaders(Pages &pages) {
    ogg_page page;
    if (!pages.next(page))
        return {};
    Headers headers{ogg_page_serialno(&page), {}};
    Stream stream(headers.serial);
    size_t count = 2;
    do {
        headers.pages++;
        if (ogg_stream_pagein(&stream, &page) != 0) // it belongs to another stream
            return {};
        ogg_packet packet;
        while (headers.packets.size() < count && ogg_stream_packetout(&stream, &packet) == 1) {
            headers.packets.emplace_back(reinterpret_cast<char *>(packet.packet), packet.bytes);
            if (headers.packets.back().startsWith(Vorbis))
                count = 3;
        }
        if (headers.packets.size() == count)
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
    Stream stream(serial);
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

/// The second packet of a file.
struct CommentPacket {
    QByteArray name, encoder;
    OggComments comments;
};

std::optional<CommentPacket> readComments(const std::optional<Headers> &headers) {
    if (!headers)
        return {};
    const QByteArray &packet = headers->packets[1];
    const QByteArray name = packet.startsWith(Vorbis) ? Vorbis : Opus;
    if (!packet.startsWith(name))
        return {};
    CIOHandle from(packet);
    from.SetNumberType(CStream::LittleEndian);
    from.SetMarker(name.size());
    const auto read = [&from] {
        quint32 size;
        from >> size;
        return from.ReadBytes(size);
    };
    CommentPacket found{name, read(), {}};
    quint32 count;
    from >> count;
    while (found.comments.size() < count && from.GetMarker() < from.GetStreamLength())
        found.comments.push_back(read());
    return found;
}

QByteArray packetOf(const CommentPacket &packet) {
    CIOHandle to;
    to.SetNumberType(CStream::LittleEndian);
    const auto write = [&to](const QByteArray &text) {
        to << quint32(text.size());
        to.WriteData(text.constData(), text.size());
    };
    to.WriteData(packet.name.constData(), packet.name.size());
    write(packet.encoder);
    to << quint32(packet.comments.size());
    std::ranges::for_each(packet.comments, write);
    if (packet.name == Vorbis)
        to << quint8(1);
    return to.GetDatas();
}

} // namespace

std::optional<OggComments> readOggComments(const QString &path) {
    CFile file(CFileRec(path), CFile::ReadOnly);
    Pages pages(file);
    const std::optional<CommentPacket> packet = readComments(readHeaders(pages));
    return packet ? std::optional(packet->comments) : std::nullopt;
}

Result<> copyWithComments(const QString &path, const QString &copy, platform::FileType type,
                          const std::function<OggComments(const OggComments &)> &change, QMProcessing &task) {
    CFile from(CFileRec(path), CFile::ReadOnly), to(CFileRec(copy, type), CFile::ReadWrite);
    Pages pages(from);
    std::optional<Headers> headers = readHeaders(pages);
    std::optional<CommentPacket> packet = readComments(headers);
    if (!packet)
        return platform::errorWithCode(ENOTSUP);
    packet->comments = change(packet->comments);
    headers->packets[1] = packetOf(*packet);

    ogg_page page;
    int added = writeHeaders(headers->packets, headers->serial, to) - headers->pages;
    while (pages.next(page)) {
        if (ogg_page_bos(&page)) // another file behind the first one
            added = 0;
        if (added)
            setNumber(page, ogg_page_pageno(&page) + added);
        write(page, to);
        if (task.progressTask(double(from.GetMarker()) / double(from.GetStreamLength())))
            return platform::Error::cancelled();
    }
    to.CloseFile();
    for (CFile *file : {&from, &to})
        if (Result<> result = resultOf(*file); !result)
            return result;
    return {};
}
