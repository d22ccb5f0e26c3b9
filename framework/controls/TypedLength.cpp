#include "framework/controls/TypedLength.h"

#include "platform/base/Numbers.h"

#include <QCoreApplication>
#include <QRegularExpression>

namespace {

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(TypedLength)
};

/// Reads "1:30" and "1:02:03.5", and returns seconds. The part behind the last colon may be missing.
std::optional<double> clockTime(const QString &text) {
    static const QRegularExpression clock(
        "\\A(?:(\\d{1,9}):)?(\\d{1,9}):(\\d{1,9}(?:\\.\\d*)?)?(?:''|\"|\\s*s)?\\z");
    const QRegularExpressionMatch match = clock.match(QString(text).replace(',', '.'));
    if (!match.hasMatch())
        return {};
    return 3600 * match.captured(1).toDouble() + 60 * match.captured(2).toDouble() +
           match.captured(3).toDouble();
}

/// Returns the length of a unit in frames, or 0 if it is unknown.
double framesOfUnit(const QString &unit, const TypedUnits &units) {
    const auto isOneOf = [unit = unit.toLower()](const QString &signs, const QString &words) {
        return (signs + ' ' + words).split(' ').contains(unit);
    };
    if (isOneOf("h", Texts::tr("hr hrs hour hours", "what people may type, parted by blanks")))
        return 3600 * units.second;
    if (isOneOf("m min '", Texts::tr("mins minute minutes", "what people may type, parted by blanks")))
        return 60 * units.second;
    if (isOneOf("s sec '' \"", Texts::tr("secs second seconds", "what people may type, parted by blanks")))
        return units.second;
    if (isOneOf("ms", Texts::tr("msec millisecond milliseconds", "what people may type, parted by blanks")))
        return units.second / 1000;
    if (isOneOf("beat", Texts::tr("beats", "what people may type, parted by blanks")))
        return units.beat;
    if (isOneOf("frame", Texts::tr("frames sample samples", "what people may type, parted by blanks")))
        return 1;
    return 0;
}

/// Adds one or more numbers, each with a smaller unit than the one before. The last one needs no unit behind
/// hours and minutes: "2 min 30".
std::optional<double> sumOfParts(const QString &text, const TypedUnits &units) {
    static const QRegularExpression part("\\G\\s*([\\d.,]{1,20})\\s*(\\p{L}+|''|'|\"|)\\s*");
    double sum = 0, last = 0;
    qsizetype end = 0;
    for (auto parts = part.globalMatch(text); parts.hasNext();) {
        const QRegularExpressionMatch match = parts.next();
        end = match.capturedEnd();
        double worth = framesOfUnit(match.captured(2), units);
        if (match.captured(2).isEmpty() && end == text.size())
            worth = last == 0 ? units.alone : last >= 60 * units.second ? last / 60 : 0;
        const auto number = platform::typedNumber(match.captured(1), worth == 1);
        if (worth == 0 || (last > 0 && worth >= last) || !number)
            return {};
        sum += *number * worth;
        last = worth;
    }
    return end == text.size() && end > 0 ? std::optional(sum) : std::nullopt;
}

} // namespace

std::optional<double> typedLength(const QString &text, const TypedUnits &units) {
    QString typed = platform::withPlainDigits(text).trimmed();
    const bool negative = typed.startsWith('-');
    typed.remove(0, negative);
    std::optional<double> length = clockTime(typed);
    length = length ? *length * units.second : sumOfParts(typed, units);
    return length && negative ? -*length : length;
}
