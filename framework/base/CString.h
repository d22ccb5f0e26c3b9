#pragma once

#include "platform/base/Text.h"

#include <compare>

/// Text for codecs, tags and chunk streams, with conversion to the encodings of files, and in the order in
/// which people sort names. For everything else use the QString from GetString.
class CString {
public:
    CString() = default;
    CString(const QString &text) : _text(text) {}
    CString(const char *utf8) : CString(QByteArray(utf8)) {}

    /// Decodes bytes. If they aren't valid in the encoding, they are read as UTF-8, or else as Mac OS Roman.
    explicit CString(const QByteArray &bytes, platform::Encoding encoding = platform::Encoding::Utf8);

    const QString &GetString() const { return _text; }
    qsizetype length() const { return _text.size(); }

    QByteArray c_str(platform::Encoding encoding = platform::Encoding::Utf8) const {
        return platform::encodeText(_text, encoding);
    }

    /// Returns at most mostBytes bytes, cut at the end of a whole character.
    QByteArray c_str(platform::Encoding encoding, qsizetype mostBytes) const;

    friend CString operator+(const CString &a, const CString &b) { return a._text + b._text; }

    friend bool operator==(const CString &, const CString &) = default;
    friend std::weak_ordering operator<=>(const CString &a, const CString &b) {
        return platform::compareNames(a._text, b._text) <=> 0;
    }

private:
    QString _text;
};
