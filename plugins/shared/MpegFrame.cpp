#include "plugins/shared/MpegFrame.h"

#include <QtEndian>

namespace {

/// Bit rates in kbit/s, by version (1 or later), layer and index.
constexpr int BitRates[2][3][15] = {{{0, 32, 64, 96, 128, 160, 192, 224, 256, 288, 320, 352, 384, 416, 448},
                                     {0, 32, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 384},
                                     {0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320}},
                                    {{0, 32, 48, 56, 64, 80, 96, 112, 128, 144, 160, 176, 192, 224, 256},
                                     {0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160},
                                     {0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160}}};
constexpr int Rates[] = {44100, 48000, 32000};
constexpr int AacRates[] = {96000, 88200, 64000, 48000, 44100, 32000, 24000,
                            22050, 16000, 12000, 11025, 8000,  7350};

std::optional<MpegFrame> aacFrame(QByteArrayView bytes) {
    if (bytes.size() < MpegFrame::AacHeaderBytes)
        return {};
    const auto header = qFromBigEndian<quint32>(bytes.data()),
               length = qFromBigEndian<quint32>(bytes.data() + 3);
    const size_t rate = header >> 10 & 15;
    MpegFrame frame;
    frame.version = header >> 19 & 1 ? 2 : 4;
    frame.layer = MpegFrame::Aac;
    frame.bytes = length >> 13 & 0x1FFF;
    if (rate >= std::size(AacRates) || frame.bytes < MpegFrame::AacHeaderBytes)
        return {};
    frame.rate = AacRates[rate];
    frame.samples = 1024 * (1 + (bytes[6] & 3));
    return frame;
}

} // namespace

std::optional<MpegFrame> MpegFrame::at(QByteArrayView bytes) {
    if (bytes.size() < HeaderBytes)
        return {};
    const auto header = qFromBigEndian<quint32>(bytes.data());
    const quint32 version = header >> 19 & 3, layer = header >> 17 & 3, bitRate = header >> 12 & 15,
                  rate = header >> 10 & 3;
    if (header >> 20 == 0xFFF && layer == 0)
        return aacFrame(bytes);
    if (header >> 21 != 0x7FF || version == 1 || layer == 0 || bitRate == 0 || bitRate == 15 || rate == 3)
        return {};
    MpegFrame frame;
    frame.version = version == 3 ? 1 : version == 2 ? 2 : 3;
    frame.layer = 4 - int(layer);
    frame.rate = Rates[rate] >> (frame.version - 1);
    frame.channels = (header >> 6 & 3) == 3 ? 1 : 2;
    frame.samples = frame.layer == 1 ? 384 : frame.layer == 3 && frame.version > 1 ? 576 : 1152;
    frame.sideInfo = frame.version == 1 ? (frame.channels == 1 ? 17 : 32) : (frame.channels == 1 ? 9 : 17);
    const int slot = frame.layer == 1 ? 4 : 1, padding = header >> 9 & 1;
    const int bits = 1000 * BitRates[frame.version > 1][frame.layer - 1][bitRate];
    frame.bytes = (frame.samples / 8 / slot * bits / frame.rate + padding) * slot;
    return frame;
}

bool MpegFrame::begins(QByteArrayView bytes, int count) {
    std::optional<MpegFrame> frame = at(bytes);
    while (frame && --count > 0) {
        if (frame->bytes > bytes.size())
            return false;
        bytes = bytes.sliced(frame->bytes);
        const std::optional<MpegFrame> next = at(bytes);
        if (!next || !frame->goesWith(*next))
            return false;
        frame = next;
    }
    return frame.has_value();
}

bool MpegFrame::beginsMp3(QByteArrayView bytes, int count) {
    return begins(bytes, count) && at(bytes)->layer != Aac;
}
