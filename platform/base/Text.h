#pragma once

#include <QByteArray>
#include <QString>

#include <cstdint>
#include <optional>

namespace platform {

/// Text encodings, with the numbers that files of the earlier edition use. A file may contain other numbers.
enum class Encoding : uint32_t {
    MacRoman = 0,
    Utf16 = 0x0100, ///< read by its byte-order mark, or as big-endian without one; written with a mark
    Latin1 = 0x0201,
    WindowsLatin1 = 0x0500,
    Ascii = 0x0600,
    Utf8 = 0x08000100,
    Utf16BigEndian = 0x10000100,
    Utf16LittleEndian = 0x14000100,
};

/// Returns no value if the bytes aren't valid in that encoding, or if the encoding isn't listed above.
std::optional<QString> decodeText(QByteArrayView bytes, Encoding encoding);

/// Encodes a text. Characters that the encoding lacks become "?". An encoding that isn't listed above is
/// replaced by UTF-8.
QByteArray encodeText(const QString &text, Encoding encoding);

/// Compares names as people sort them in their language: "a9" comes before "a10". Returns less than, equal to
/// or greater than 0.
int compareNames(const QString &a, const QString &b);

/// Prepares plain text for a tool tip, which could take it for markup, and wraps lines only in markup.
QString asToolTip(const QString &text);

/// Prepares plain text for menu entries and buttons, where "&" would mark a key, and a tab the shortcut.
QString asTitle(QString text);

} // namespace platform
