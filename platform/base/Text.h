#pragma once

#include <QByteArray>
#include <QString>

#include <cstdint>
#include <optional>

namespace platform {

/// Text encodings, by the numbers that files of the macOS edition use. A file may name another one.
enum class Encoding : uint32_t {
    MacRoman = 0,
    Utf16 = 0x0100, ///< read by its byte-order mark, else big-endian; written with a mark
    Latin1 = 0x0201,
    WindowsLatin1 = 0x0500,
    Ascii = 0x0600,
    Utf8 = 0x08000100,
    Utf16BigEndian = 0x10000100,
    Utf16LittleEndian = 0x14000100,
};

/// None: the bytes are not of that encoding, or it is not one of the above.
std::optional<QString> decodeText(QByteArrayView bytes, Encoding encoding);

/// What the encoding lacks becomes "?". An encoding that is not one of the above gives UTF-8.
QByteArray encodeText(const QString &text, Encoding encoding);

/// As people sort in their language: "a9" before "a10". Less than, equal to or greater than 0.
int compareNames(const QString &a, const QString &b);

/// For tool tips, which might take plain text for markup, and only break the lines of that.
QString asToolTip(const QString &text);

/// For entries of menus and for buttons, where "&" would mark a key, and a tab the shortcut.
QString asTitle(QString text);

} // namespace platform
