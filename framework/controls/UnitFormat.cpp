#include "framework/controls/UnitFormat.h"

#include <QRegularExpression>
#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

/// Reads a text from its beginning.
class Reader {
public:
    explicit Reader(QStringView text) : _rest(text) {}

    bool atEnd() {
        skipBlanks();
        return _rest.isEmpty();
    }

    /// A blank in the pattern matches any number of blanks. The text may end before the pattern.
    bool skip(const QString &pattern) {
        for (const QChar character : pattern) {
            if (atEnd())
                return true;
            if (character.isSpace())
                continue;
            if (_rest.front() != character)
                return false;
            _rest = _rest.mid(1);
        }
        return true;
    }

    QStringView digits() {
        skipBlanks();
        const auto isDigit = [](QChar character) { return character >= '0' && character <= '9'; };
        const auto count = std::ranges::find_if_not(_rest, isDigit) - _rest.begin();
        const QStringView digits = _rest.first(count);
        _rest = _rest.mid(count);
        return digits;
    }

private:
    void skipBlanks() {
        while (!_rest.isEmpty() && _rest.front().isSpace())
            _rest = _rest.mid(1);
    }

    QStringView _rest;
};

} // namespace

UnitFormat::UnitFormat(const QString &format) : _format(format) {
    const QStringList parts = format.split('|'); // texts and fields alternate
    const bool closed = parts.size() % 2 == 1;
    if (!closed || parts.size() > qsizetype(2 * Most + 1))
        return;
    for (qsizetype field = 1; field < parts.size(); field += 2)
        if (!addField(parts[field - 1], parts[field]))
            return;
    _end = parts.last();
    rankFields();
}

bool UnitFormat::addField(const QString &before, const QString &definition) {
    static const QRegularExpression parts("\\A(\\d{0,9})(?:/(\\d{0,9}))?(?::(\\d{0,9}))?\\z");
    const QRegularExpressionMatch match = parts.match(definition);
    const auto part = [&match](int index) {
        const QString text = match.captured(index);
        return text.isEmpty() ? 1 : text.toInt();
    };
    if (!match.hasMatch() || part(1) == 0 || part(2) == 0)
        return false;
    Field field = {before, double(part(1)) / part(2), std::clamp(part(3), 1, 18), false};
    if (before.endsWith('.') && !_fields.empty()) {
        const double parts = _fields.back().factor / field.factor;
        field.isFraction = std::abs(parts / std::pow(10, field.digits) - 1) < 1e-9;
    }
    _fields.push_back(field);
    return true;
}

void UnitFormat::rankFields() {
    std::vector<size_t> ranked(_fields.size());
    std::iota(ranked.begin(), ranked.end(), 0);
    const auto factor = [this](size_t field) { return _fields[field].factor; };
    std::ranges::sort(ranked, std::greater(), factor);
    const auto tooClose = [&](size_t larger, size_t smaller) {
        return std::round(factor(larger) / factor(smaller)) < 2;
    };
    if (std::ranges::adjacent_find(ranked, tooClose) == ranked.end())
        _ranked = ranked;
}

std::vector<double> UnitFormat::factors() const {
    std::vector<double> factors;
    for (const size_t field : _ranked)
        factors.push_back(_fields[field].factor);
    return factors;
}

/// Writes only the first fields.
QString UnitFormat::text(double units, size_t fields) const {
    const std::vector<double> factors = this->factors();
    int64_t rest = std::llround(std::abs(units) / factors.back());
    QString text = units < 0 && rest > 0 ? "-" : "";
    std::vector<int64_t> values(_fields.size());
    for (size_t rank = factors.size() - 1; rank > 0; --rank) {
        const int64_t inLarger = std::llround(factors[rank - 1] / factors[rank]);
        values[_ranked[rank]] = rest % inLarger;
        rest /= inLarger;
    }
    values[_ranked.front()] = rest;
    for (size_t field = 0; field < fields; ++field)
        text +=
            _fields[field].before + QString::number(values[field]).rightJustified(_fields[field].digits, '0');
    return text;
}

/// If a colon follows a field, the next field can't be left out: 5:00 would become 5. Other separators,
/// except for a point, show the unit of the field before them.
QString UnitFormat::label(double units, double step) const {
    const auto isEnough = [&](const Field &field) {
        const double count = step / field.factor;
        return count > 0.5 && std::abs(count - std::round(count)) < 1e-6;
    };
    const auto mark = [&](size_t field) { return field < _fields.size() ? _fields[field].before : _end; };
    size_t fields = _fields.size();
    if (std::ranges::is_sorted(_ranked))
        fields = std::min(fields, size_t(std::ranges::find_if(_fields, isEnough) - _fields.begin()) + 1);
    while (fields < _fields.size() && mark(fields).trimmed() == ":")
        ++fields;
    static const QRegularExpression leadingZeros("^(\\D*)0+(?=\\d)");
    const QString unit = mark(fields).trimmed() == "." ? QString() : mark(fields);
    return text(units, fields).replace(leadingZeros, "\\1") + unit;
}

std::optional<double> UnitFormat::units(const QString &text, size_t fewest) const {
    if (!isValid())
        return {};
    const QString trimmed = text.trimmed();
    const bool negative = trimmed.startsWith('-' + _fields.front().before.trimmed());
    Reader reader(QStringView(trimmed).mid(negative));
    double units = 0;
    for (const Field &field : _fields) {
        if (!reader.skip(field.before))
            return {};
        if (reader.atEnd() && size_t(&field - _fields.data()) >= fewest)
            break;
        const QStringView digits = reader.digits();
        if (digits.isEmpty() || digits.size() > 18)
            return {};
        const double missing = field.isFraction ? std::pow(10, field.digits - digits.size()) : 1;
        units += double(digits.toLongLong()) * missing * field.factor;
    }
    if (!reader.skip(_end) || !reader.atEnd())
        return {};
    return negative ? -units : units;
}
