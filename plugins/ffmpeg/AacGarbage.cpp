#include "plugins/ffmpeg/AacGarbage.h"

#include "framework/formats/CodecTools.h"
#include "framework/model/QMDataFragment.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"
#include "plugins/ffmpeg/ChangedCopy.h"

#include <algorithm>
#include <array>

using platform::Result;

namespace {

struct Packet {
    int64_t position, bytes;
};

Result<std::vector<Packet>> packetsOf(const QString &path, const Media::Stream &sound, QMProcessing &task) {
    const auto tool = findCodecTool("ffprobe", "ffmpeg");
    if (!tool)
        return tool.error();
    const QStringList wanted = {"-v", "quiet", "-of", "csv=p=0", "-show_entries", "packet=size,pos"};
    const QStringList stream = {"-select_streams", QString::number(sound.index)};
    const Result<QString> text = textFromTool(*tool, wanted + stream + openingOnly(path), task);
    if (!text)
        return text.error();
    std::vector<Packet> packets;
    for (const QStringView line : QStringView(*text).tokenize(u'\n'))
        if (const QList<QStringView> fields = line.split(u','); fields.size() > 1)
            packets.push_back({fields[1].toLongLong(), fields[0].toLongLong()});
    return packets;
}

/// Returns the type of the element with which a packet begins, and its number if it is a channel's.
quint8 firstElementOf(CFile &file, const Packet &packet) {
    constexpr quint8 Type = 0xE0, TypeAndNumber = 0xFE, Data = 0x80, Fill = 0xC0;
    quint8 first = 0;
    file.ReadBlock(&first, packet.position, 1);
    const quint8 type = first & Type;
    return type == Data || type == Fill ? type : first & TypeAndNumber;
}

/// Returns the packets in places where at least three begin unlike the others of the sound. A single one may
/// be intact, because some encoders add data now and then. The packet before such a place is damaged at its
/// end.
std::vector<Packet> garbageIn(CFile &file, const std::vector<Packet> &packets) {
    constexpr size_t Rare = 20, Near = 8;
    std::vector<quint8> elements;
    std::array<size_t, 256> counts = {};
    for (const Packet &packet : packets)
        counts[elements.emplace_back(firstElementOf(file, packet))]++;
    std::vector<Packet> garbage;
    std::vector<size_t> unlike;
    size_t next = 0; // the packet behind the garbage so far
    for (size_t i = 0; i < packets.size(); i++) {
        if (counts[elements[i]] * Rare >= packets.size())
            continue;
        unlike.push_back(i);
        if (unlike.size() < 3 || i - unlike.end()[-3] > Near)
            continue;
        next = std::max(next, std::max<size_t>(unlike.end()[-3], 1) - 1);
        for (; next <= i; next++)
            garbage.push_back(packets[next]);
    }
    return garbage;
}

/// Returns a packet that ends before its first channel. Decoders would read on behind that unless zeros
/// follow.
QByteArray emptyPacket(int64_t bytes) {
    constexpr char End = char(0xE0);
    return QByteArray(1, End).leftJustified(bytes, '\0', true);
}

} // namespace

Result<std::unique_ptr<CTempFile>>
copyWithoutGarbage(const QString &path, const std::vector<Media::Stream> &sounds, QMProcessing &task) try {
    CFile file(CFileRec(path), CFile::ReadOnly);
    std::vector<Packet> garbage;
    for (const Media::Stream &sound : sounds) {
        // Packets of other profiles don't consist of such elements.
        if (sound.codec != "aac" || !QStringList{"LC", "HE-AAC", "HE-AACv2"}.contains(sound.profile))
            continue;
        const Result<std::vector<Packet>> packets = packetsOf(path, sound, task);
        if (!packets)
            return packets.error();
        std::ranges::copy(garbageIn(file, *packets), std::back_inserter(garbage));
    }
    if (garbage.empty())
        return nullptr;
    return changedCopy(file, task, [&](CTempFile &copy) {
        for (const Packet &packet : garbage) {
            copy.SetMarker(packet.position);
            copy.WriteData(emptyPacket(packet.bytes).constData(), packet.bytes);
        }
    });
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
}
