#include "app/formats/AuHeader.h"

#include "app/formats/SampleDecoder.h"
#include "app/formats/StoredSamples.h"
#include "framework/base/CStream.h"
#include "framework/formats/QMid3Converter.h"

#include <algorithm>

using platform::fourChars;
using platform::StreamDescription;

namespace {

constexpr quint32 Magic = fourChars(".snd"), UnknownSize = 0xFFFFFFFF;
constexpr int64_t HeaderBytes = 24;

/// The formats of samples, with their numbers in the header.
constexpr struct {
    quint32 number;
    int bits;
    uint32_t code;
    bool isFloat = false;
} Encodings[] = {{1, 8, SampleDecoder::MuLaw},
                 {2, 8, StreamDescription::LinearPcm},
                 {3, 16, StreamDescription::LinearPcm},
                 {4, 24, StreamDescription::LinearPcm},
                 {5, 32, StreamDescription::LinearPcm},
                 {6, 32, StreamDescription::LinearPcm, true},
                 {7, 64, StreamDescription::LinearPcm, true},
                 {27, 8, SampleDecoder::ALaw}};

StreamDescription descriptionOf(quint32 number, double rate, int channels) {
    const auto encoding =
        std::ranges::find(Encodings, number, [](const auto &known) { return known.number; });
    if (encoding == std::end(Encodings) || !isPossibleSound(rate, channels))
        return {};
    if (encoding->code != StreamDescription::LinearPcm)
        return SampleDecoder::packets(encoding->code, rate, channels, channels, 1);
    StreamDescription description = StreamDescription::interleaved(rate, channels, encoding->bits);
    description.flags = StreamDescription::Packed | StreamDescription::BigEndian |
                        (encoding->isFloat ? StreamDescription::Float : StreamDescription::SignedInteger);
    return description;
}

quint32 numberOf(const StreamDescription &format) {
    const auto encoding = std::ranges::find_if(Encodings, [&](const auto &known) {
        return known.code == format.formatId && known.isFloat == format.isFloat() &&
               (!format.isPcm() || known.bits == int(format.bitsPerChannel));
    });
    return encoding == std::end(Encodings) ? 0 : encoding->number;
}

/// Returns the name of a tag in the file: "title" for key::Title.
QString nameOf(const QString &key) { return key.mid(2).toLower(); }

constexpr char Kept[] = "QMAuLines";

} // namespace

AuHeader AuHeader::read(CStream &file) {
    const int64_t start = file.GetMarker();
    quint32 magic, offset, size, encoding, rate, channels;
    file >> magic >> offset >> size >> encoding >> rate >> channels;
    if (magic != Magic)
        return {};
    AuHeader header{descriptionOf(encoding, rate, int(std::min(channels, 0xFFFFU))), start + offset,
                    size == UnknownSize ? -1 : int64_t(size)};
    constexpr int64_t MostText = 1 << 20;
    header.text = file.ReadBytes(std::clamp<int64_t>(offset - HeaderBytes, 0, MostText));
    header.text.truncate(qstrnlen(header.text.constData(), size_t(header.text.size())));
    return header;
}

void AuHeader::write(CStream &file) const {
    // With at least one zero at the end.
    const QByteArray padded = text + QByteArray(8 - text.size() % 8, '\0');
    file << Magic << quint32(HeaderBytes + padded.size())
         << (bytes >= 0 && bytes < UnknownSize ? quint32(bytes) : UnknownSize) << numberOf(format)
         << quint32(std::lround(format.rate)) << format.channels;
    file.WriteData(padded.constData(), padded.size());
}

// Line breaks in a tag are stored as carriage returns.

void readAuText(const QByteArray &text, QVariantMap &metadata) {
    const QStringList keys = QMid3Converter::textKeys();
    QStringList others;
    for (const QString &line : QString::fromUtf8(text).split('\n', Qt::SkipEmptyParts)) {
        const QString name = line.section('=', 0, 0).toLower();
        const auto key =
            std::ranges::find_if(keys, [&](const QString &known) { return nameOf(known) == name; });
        if (key != keys.end() && line.contains('='))
            metadata[*key] = line.section('=', 1).replace('\r', '\n');
        else
            others += line;
    }
    if (!others.isEmpty())
        metadata[Kept] = others;
}

QByteArray auText(const QVariantMap &metadata) {
    QString text;
    for (const QString &key : QMid3Converter::textKeys())
        if (const QString value = metadata[key].toString(); !value.isEmpty())
            text += nameOf(key) + '=' + QString(value).replace('\n', '\r') + '\n';
    for (const QString &line : metadata[Kept].toStringList())
        text += line + '\n';
    return text.toUtf8();
}
