#pragma once

#include "platform/base/Text.h"

#include <compare>

/// Text as codecs, tags and chunk streams pass it on: with its form in the encodings that files use, and
/// sorted as people sort names. Everything else is QString's, through GetString.
class CString {
public:
    CString() = default;
    CString(const QString &text) : _text(text) {}
    CString(const char *utf8) : CString(QByteArray(utf8)) {}

    /// Bytes that are not of the encoding are taken as UTF-8, or if they aren't that, as Mac OS Roman.
    explicit CString(const QByteArray &bytes, platform::Encoding encoding = platform::Encoding::Utf8);

    const QString &GetString() const { return _text; }
    qsizetype length() const { return _text.size(); }

    QByteArray c_str(platform::Encoding encoding = platform::Encoding::Utf8) const {
        return platform::encodeText(_text, encoding);
    }

    /// The same, cut behind a whole character so that it takes up no more than so many bytes.
    QByteArray c_str(platform::Encoding encoding, qsizetype mostBytes) const;

    friend CString operator+(const CString &a, const CString &b) { return a._text + b._text; }

    friend bool operator==(const CString &, const CString &) = default;
    friend std::weak_ordering operator<=>(const CString &a, const CString &b) {
        return platform::compareNames(a._text, b._text) <=> 0;
    }

private:
    QString _text;
};
