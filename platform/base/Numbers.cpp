#include "platform/base/Numbers.h"

#include <QRegularExpression>

namespace platform {

QLocale numberLocale() {
    const QLocale locale;
    return locale.zeroDigit() == "0" ? locale : QLocale(QLocale::Arabic, QLocale::UnitedArabEmirates);
}

QString shownNumber(double number, int decimals) {
    QLocale locale = numberLocale();
    locale.setNumberOptions(QLocale::OmitGroupSeparator);
    return locale.toString(number, 'f', decimals);
}

static QString plain(QChar sign) {
    if (sign.isDigit())
        return QString::number(sign.digitValue());
    switch (sign.unicode()) {
    case u'٫':
        return ".";
    case u'٬':
    case u'،':
        return ",";
    case u'−':
        return "-";
    default:
        return sign.category() == QChar::Other_Format ? QString() : QString(sign);
    }
}

QString withPlainDigits(const QString &text) {
    QString result;
    for (const QChar sign : text)
        result += plain(sign);
    return result;
}

/// Returns the sign between the thousands of a number, or an empty text if there is none.
static QString groupSign(const QString &number, bool hasThousands) {
    static const QRegularExpression groups(
        "\\A[+-]?[1-9]\\d{0,2}([.,])\\d{3}(\\1\\d{3})*((?!\\1)[.,]\\d*)?\\z");
    const QRegularExpressionMatch match = groups.match(number);
    const QString sign = match.captured(1);
    const bool isSure = !match.captured(2).isEmpty() || !match.captured(3).isEmpty();
    return isSure || (hasThousands && sign == numberLocale().groupSeparator()) ? sign : QString();
}

std::optional<double> typedNumber(const QString &text, bool hasThousands) {
    static const QRegularExpression spaces("(?<=\\d)[\\s'’](?=\\d)",
                                           QRegularExpression::UseUnicodePropertiesOption);
    static const QRegularExpression plain("\\A[+-]?(\\d+\\.?\\d*|\\.\\d+)\\z");
    QString number = withPlainDigits(text).trimmed().remove(spaces);
    if (const QString sign = groupSign(number, hasThousands); !sign.isEmpty())
        number.remove(sign);
    number.replace(',', '.');
    return plain.match(number).hasMatch() ? std::optional(number.toDouble()) : std::nullopt;
}

} // namespace platform
