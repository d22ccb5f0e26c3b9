#include "plugins/shared/MpegInfo.h"

#include "framework/base/CIOHandle.h"
#include "plugins/shared/MpegFrame.h"

#include <QtEndian>
#include <algorithm>

namespace {

enum Has { Frames = 1, Bytes = 2, Places = 4, Quality = 8 };
constexpr int PlacesBytes = 100;

// The positions of the encoder's name and settings, which follow the quality.
constexpr qsizetype NameBytes = 9, MethodAt = 9, RateAt = 20, PresetAt = 26, LameBytes = 36;
constexpr int MostBitRate = 320;

MpegInfo::Method methodOf(int number) {
    constexpr MpegInfo::Method Methods[] = {
        MpegInfo::Unknown,  MpegInfo::Constant, MpegInfo::Average, MpegInfo::Variable, MpegInfo::Variable,
        MpegInfo::Variable, MpegInfo::Variable, MpegInfo::Unknown, MpegInfo::Constant, MpegInfo::Average};
    return number < int(std::size(Methods)) ? Methods[number] : MpegInfo::Unknown;
}

/// Early versions only store values up to 254.
int averageRateIn(QByteArrayView lame) {
    const int exact = qFromBigEndian<quint16>(lame.data() + PresetAt) & 0x7FF, rough = quint8(lame[RateAt]);
    return exact > 0 && exact <= MostBitRate ? exact : rough < 255 ? rough : 0;
}

/// Calculates the checksum in the same way as lame.
quint16 checksumOf(const QByteArray &bytes) {
    quint16 sum = 0;
    for (const char byte : bytes) {
        sum ^= quint8(byte);
        for (int bit = 0; bit < 8; bit++)
            sum = quint16(sum & 1 ? sum >> 1 ^ 0xA001 : sum >> 1);
    }
    return sum;
}

/// Returns an empty frame with the lowest bit rate that has enough space.
QByteArray emptyFrame(QByteArrayView like, qsizetype bytes) {
    QByteArray header = like.first(MpegFrame::HeaderBytes).toByteArray();
    header[1] = char(header[1] | MpegFrame::NoChecksum);
    std::optional<MpegFrame> frame;
    for (int bitRate = 1; bitRate < 15 && (!frame || frame->bytes < bytes); bitRate++) {
        header[2] = char(bitRate << 4 | (header[2] & 0xC));
        frame = MpegFrame::at(header);
    }
    return header.leftJustified(frame->bytes, '\0');
}

} // namespace

std::optional<MpegInfo> MpegInfo::in(QByteArrayView firstFrame) {
    const std::optional<MpegFrame> frame = MpegFrame::at(firstFrame);
    if (!frame || frame->layer != 3 || frame->bytes > firstFrame.size())
        return {};
    QByteArrayView info = firstFrame.first(frame->bytes).sliced(MpegFrame::HeaderBytes + frame->sideInfo);
    constexpr qsizetype Most = 20 + PlacesBytes + NameBytes;
    if ((!info.startsWith("Xing") && !info.startsWith("Info")) || info.size() < Most)
        return {};
    const auto take = [&] {
        const auto number = qFromBigEndian<quint32>(info.data());
        info = info.sliced(4);
        return number;
    };
    take();
    const quint32 has = take();
    MpegInfo told;
    if (has & Frames)
        told.frames = take();
    if (has & Bytes)
        told.bytes = take();
    if (has & Places)
        info = info.sliced(PlacesBytes);
    const int quality = has & Quality ? int(take()) : 0; // 100 - 10 * V - q
    if (!info.startsWith("LAME") || info.size() < LameBytes)
        return told;
    told.method = methodOf(info[MethodAt] & 15);
    if (told.method == Average)
        told.averageRate = averageRateIn(info);
    if (told.method == Variable && quality > 0 && quality <= 100)
        told.vbrQuality = (100 - quality) / 10;
    return told;
}

QByteArray EncodedSound::infoFor(QByteArrayView firstFrame) const {
    constexpr int Delay = 576; ///< the delay of lame
    const std::optional<MpegFrame> first = MpegFrame::at(firstFrame);
    const qsizetype start = MpegFrame::HeaderBytes + first->sideInfo;
    QByteArray frame = emptyFrame(firstFrame, start + 20 + PlacesBytes + LameBytes);
    const int64_t padding = std::clamp<int64_t>(frames * first->samples - Delay - samples, 0, 0xFFF);

    CIOHandle info;
    info.SetNumberType(CStream::BigEndian);
    info.WriteData("Info", 4);
    info << quint32(Frames | Bytes | Places | Quality) << quint32(frames) << quint32(bytes + frame.size());
    for (int place = 0; place < PlacesBytes; place++)
        info << quint8(place * 256 / PlacesBytes);
    info << quint32(0);
    info.WriteData("LAME3.100", NameBytes);
    info << quint8(1); // means a constant rate
    info.WriteData(QByteArray(11, '\0').constData(), 11);
    info << quint8(Delay >> 4) << quint16((Delay & 15) << 12 | padding) << quint32(0)
         << quint32(bytes + frame.size()) << quint16(0);

    frame.replace(start, info.GetStreamLength(), info.GetDatas());
    const qsizetype end = start + info.GetStreamLength();
    qToBigEndian(checksumOf(frame.first(end)), frame.data() + end);
    return frame;
}
