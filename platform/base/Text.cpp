#include "platform/base/Text.h"

#include "platform/base/FreeWith.h"

#include <QCollator>
#include <limits>
#include <memory>
#include <unicode/ucnv.h>

namespace platform {

namespace {

const char *converterName(Encoding encoding) {
    switch (encoding) {
    case Encoding::MacRoman:
        return "macintosh";
    case Encoding::Utf16:
        return "UTF-16";
    case Encoding::Latin1:
        return "ISO-8859-1";
    case Encoding::WindowsLatin1:
        return "windows-1252";
    case Encoding::Ascii:
        return "US-ASCII";
    case Encoding::Utf8:
        return "UTF-8";
    case Encoding::Utf16BigEndian:
        return "UTF-16BE";
    case Encoding::Utf16LittleEndian:
        return "UTF-16LE";
    }
    return nullptr;
}

using Converter = std::unique_ptr<UConverter, FreeWith<ucnv_close>>;

Converter openConverter(Encoding encoding) {
    const char *name = converterName(encoding);
    UErrorCode status = U_ZERO_ERROR;
    return Converter(name ? ucnv_open(name, &status) : nullptr);
}

/// Uses English if there is no language, because numeric order needs one.
QCollator nameCollator() {
    const QLocale locale = QLocale().collation();
    QCollator collator(locale.language() == QLocale::C ? QLocale(QLocale::English) : locale);
    collator.setNumericMode(true);
    return collator;
}

} // namespace

std::optional<QString> decodeText(QByteArrayView bytes, Encoding encoding) {
    const Converter converter = openConverter(encoding);
    if (!converter || bytes.size() > std::numeric_limits<int32_t>::max())
        return std::nullopt;
    UErrorCode status = U_ZERO_ERROR;
    ucnv_setToUCallBack(converter.get(), UCNV_TO_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &status);
    // Every encoding takes at least one byte for each UTF-16 unit.
    QString text(bytes.size(), Qt::Uninitialized);
    const int32_t length = ucnv_toUChars(converter.get(), reinterpret_cast<char16_t *>(text.data()),
                                         int32_t(text.size()), bytes.data(), int32_t(bytes.size()), &status);
    if (U_FAILURE(status))
        return std::nullopt;
    text.truncate(length);
    return text;
}

QByteArray encodeText(const QString &text, Encoding encoding) {
    const Converter converter = openConverter(encoding);
    if (!converter)
        return text.toUtf8();
    UErrorCode status = U_ZERO_ERROR;
    ucnv_setSubstString(converter.get(), u"?", 1, &status);
    QByteArray bytes(UCNV_GET_MAX_BYTES_FOR_STRING(text.size(), ucnv_getMaxCharSize(converter.get())),
                     Qt::Uninitialized);
    const int32_t length =
        ucnv_fromUChars(converter.get(), bytes.data(), int32_t(bytes.size()),
                        reinterpret_cast<const char16_t *>(text.utf16()), int32_t(text.size()), &status);
    bytes.truncate(U_SUCCESS(status) ? length : 0);
    return bytes;
}

int compareNames(const QString &a, const QString &b) {
    thread_local const QCollator collator = nameCollator();
    return collator.compare(a, b);
}

QString asToolTip(const QString &text) {
    return text.isEmpty() ? QString() : "<p>" + text.toHtmlEscaped().replace('\n', "<br>") + "</p>";
}

QString asTitle(QString text) { return text.replace('&', "&&").replace('\t', ' '); }

} // namespace platform
