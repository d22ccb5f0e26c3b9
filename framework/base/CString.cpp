/*
 * Tries encodings in turn until one can decode the bytes. To meet a byte limit, it shortens the
 * text and encodes it again.
 */
#include "framework/base/CString.h"

using platform::Encoding;

CString::CString(const QByteArray &bytes, Encoding encoding) {
    for (const Encoding tried : {encoding, Encoding::Utf8, Encoding::MacRoman}) {
        if (const std::optional<QString> text = platform::decodeText(bytes, tried)) {
            _text = *text;
            return;
        }
    }
}

QByteArray CString::c_str(Encoding encoding, qsizetype mostBytes) const {
    QString text = _text;
    QByteArray bytes = c_str(encoding);
    while (bytes.size() > mostBytes) {
        text.chop((bytes.size() - mostBytes) / 4 + 1); // each UTF-16 unit takes at most 4 bytes
        // The cut may have split a surrogate pair, whose first half must go too.
        if (!text.isEmpty() && text.back().isHighSurrogate())
            text.chop(1);
        bytes = platform::encodeText(text, encoding);
    }
    return bytes;
}
