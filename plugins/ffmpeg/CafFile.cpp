#include "plugins/ffmpeg/CafFile.h"

#include "framework/formats/QMSoundFormatFile.h"
#include "platform/base/Errors.h"
#include "plugins/shared/MpegFrames.h"

#include <array>
#include <cerrno>

using platform::fourChars;

constexpr int HeaderBytes = 8;

static void setCafTypes(CFile &file) {
    file.SetNumberType(CStream::BigEndian);
    file.SetStringType(CStream::TerminatedString);
    file.SetChunkType(CStream::WideSizes | CStream::NoPadding);
}

void openCaf(CFile &file) {
    setCafTypes(file);
    file.SetMarker(HeaderBytes);
    file.OpenChunkList();
}

void startCaf(CFile &file) {
    setCafTypes(file);
    file << fourChars("caff") << quint16(1) << quint16(0);
}

namespace {

/// The header of a frame of plain AAC.
struct AacHeader {
    MpegFrame frame;
    int bytes, profile, rateIndex, channels;

    static std::optional<AacHeader> in(CFile &file) {
        std::array<quint8, 7> b{};
        file.ReadData(b.data(), b.size());
        const std::optional<MpegFrame> frame = MpegFrame::at(b);
        if (!frame || frame->layer != MpegFrame::Aac)
            return {};
        return AacHeader{*frame, b[1] & 1 ? 7 : 9, b[2] >> 6, b[2] >> 2 & 15, (b[2] & 1) << 2 | b[3] >> 6};
    }
};

constexpr int FramesInPacket = 1024;

void writeFormat(CFile &file, const AacHeader &sound) {
    file.StartWriteChunk(fourChars("desc"));
    constexpr quint32 LowComplexity = 2;
    file << double(sound.frame.rate) << fourChars("aac ") << LowComplexity << quint32(0)
         << quint32(FramesInPacket) << quint32(sound.channels) << quint32(0);
    file.FinishWriteChunk();

    // The information for decoders: nested descriptors. Their lengths take four bytes, as in files from a
    // Mac, because some programs expect exactly this.
    const auto descriptor = [](char tag, const QByteArray &content) {
        return tag + QByteArray("\x80\x80\x80") + char(content.size()) + content;
    };
    const int config = (sound.profile + 1) << 11 | sound.rateIndex << 7 | sound.channels << 3;
    const QByteArray own = QByteArray(1, char(config >> 8)) + char(config);
    const QByteArray decoder = QByteArray("\x40\x15") + QByteArray(11, 0) + descriptor(5, own);
    const QByteArray cookie =
        descriptor(3, QByteArray(3, 0) + descriptor(4, decoder) + descriptor(6, QByteArray(1, 2)));
    file.StartWriteChunk(fourChars("kuki"));
    file.WriteData(cookie.constData(), cookie.size());
    file.FinishWriteChunk();
}

/// Writes a number with seven bits in each byte. All bytes but the last have their highest bit set.
void addSize(QByteArray &table, int size) {
    if (size > 0x7F)
        table += char(size >> 7 | 0x80);
    table += char(size & 0x7F);
}

} // namespace

platform::Result<> cafFromAdts(const QString &adts, const QString &caf, Extent extent) {
    CFile from(CFileRec(adts), CFile::ReadOnly), to(CFileRec(caf), CFile::ReadWrite);
    std::optional<AacHeader> header = AacHeader::in(from);
    if (!header)
        return platform::errorWithCode(EINVAL);
    startCaf(to);
    writeFormat(to, *header);
    to.StartWriteChunk(fourChars("data"));
    to << quint32(0); // the number of edits
    QByteArray sizes;
    int64_t packets = 0;
    for (; header && header->frame.bytes > header->bytes; header = AacHeader::in(from)) {
        from.SetMarker(header->bytes - 7, CStream::Relative);
        const QByteArray packet = from.ReadBytes(header->frame.bytes - header->bytes);
        to.WriteData(packet.constData(), packet.size());
        addSize(sizes, int(packet.size()));
        packets++;
    }
    to.FinishWriteChunk();
    to.StartWriteChunk(fourChars("pakt"));
    to << qint64(packets) << qint64(extent.frames) << qint32(extent.first)
       << qint32(packets * FramesInPacket - extent.frames - extent.first);
    to.WriteData(sizes.constData(), sizes.size());
    to.FinishWriteChunk();
    to.CloseFile();
    return resultOf(to);
}
