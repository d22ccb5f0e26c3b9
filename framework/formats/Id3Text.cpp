#include "framework/formats/Id3Text.h"

#include "framework/base/CString.h"

#include <QStringDecoder>
#include <algorithm>

using platform::Encoding;
using platform::fourChars;

static bool hasLanguage(quint32 id) { return id == fourChars("COMM") || id == fourChars("USLT"); }

static bool hasDescription(quint32 id) { return hasLanguage(id) || id == fourChars("TXXX"); }

bool Id3Text::isIn(const Cid3Tag &frame) {
    return frame.id >> 24 == 'T' || frame.id == fourChars("GRP1") || hasLanguage(frame.id);
}

Id3Text::Id3Text(const Cid3Tag &frame) {
    const Id3Coding coding(frame.data);
    QByteArray rest = frame.data.mid(1);
    if (hasLanguage(frame.id)) {
        language = rest.left(3);
        rest.remove(0, 3);
    }
    if (hasDescription(frame.id))
        description = coding.takeFrom(rest);
    do {
        texts += coding.takeFrom(rest);
    } while (frame.version == 4 && !rest.isEmpty());
}

QByteArray Id3Text::dataFor(quint32 id, int version) const {
    const QStringList separate = version == 4 ? texts : QStringList(texts.join('/'));
    const Id3Coding coding = Id3Coding::of(description + separate.join(QString()));
    QByteArray data(1, coding.number());
    if (hasLanguage(id))
        data += language;
    if (hasDescription(id))
        data += (description.isEmpty() ? QByteArray() : coding.encode(description)) + coding.end();
    QByteArrayList encoded;
    for (const QString &text : separate)
        encoded += coding.encode(text);
    return data + encoded.join(coding.end()) + (hasLanguage(id) ? coding.end() : QByteArray());
}

Id3Coding Id3Coding::of(const QString &text) {
    const bool simple = std::all_of(text.begin(), text.end(), [](QChar c) {
        return c.unicode() < 0x80 || (c.unicode() >= 0xA0 && c.unicode() <= 0xFF);
    });
    return Id3Coding(simple ? Latin1 : Utf16);
}

QByteArray Id3Coding::encode(const QString &text) const {
    return _number == Latin1 ? platform::encodeText(text, Encoding::Latin1)
                             : "\xFE\xFF" + platform::encodeText(text, Encoding::Utf16BigEndian);
}

QString Id3Coding::takeFrom(QByteArray &data) const {
    const qsizetype length = lengthOfText(data);
    const QByteArray text = data.left(length);
    data.remove(0, length + end().size());
    if (isWide())
        return wideText(text);
    return CString(text, _number == Utf8 ? Encoding::Utf8 : Encoding::WindowsLatin1).GetString();
}

qsizetype Id3Coding::lengthOfText(const QByteArray &data) const {
    const qsizetype width = end().size();
    for (qsizetype i = 0; i + width <= data.size(); i += width)
        if (data[i] == 0 && data[i + width - 1] == 0)
            return i;
    return data.size();
}

QString Id3Coding::wideText(const QByteArray &text) const {
    const bool marked = text.startsWith("\xFE\xFF") || text.startsWith("\xFF\xFE");
    const bool bigEndian = marked ? text[0] == '\xFE' : _number == Utf16BigEndian;
    QStringDecoder decoder(bigEndian ? QStringDecoder::Utf16BE : QStringDecoder::Utf16LE);
    return decoder(QByteArrayView(text).sliced(marked ? 2 : 0));
}
