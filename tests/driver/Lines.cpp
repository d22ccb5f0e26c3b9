#include "tests/driver/Lines.h"

#include <QJsonArray>
#include <QJsonDocument>

QString Words::next(const QString &what) {
    if (atEnd())
        throw Refusal{what + " is missing"};
    const bool quoted = _rest.startsWith('"');
    qsizetype end = _rest.indexOf(quoted ? '"' : ' ', 1);
    if (end < 0)
        end = _rest.size();
    const QString word = _rest.mid(quoted, end - quoted);
    _rest = _rest.mid(end + quoted).trimmed();
    return word;
}

qint64 Words::number(const QString &what) {
    const QString word = next(what);
    bool valid = false;
    const double number = word.toDouble(&valid);
    if (!valid)
        throw Refusal{what + " is no number: " + word};
    return qint64(number);
}

std::optional<int> Words::wholeNumber() {
    bool valid = false;
    const int number = _rest.section(' ', 0, 0).toInt(&valid);
    if (!valid)
        return {};
    next({});
    return number;
}

QVariant Words::json() {
    const QJsonDocument read = QJsonDocument::fromJson('[' + std::exchange(_rest, {}).toUtf8() + ']');
    if (read.array().size() != 1)
        throw Refusal{"A JSON value is missing"};
    return read.array().first().toVariant();
}

QString jsonText(const QVariant &value) {
    const QJsonArray list = {QJsonValue::fromVariant(value)};
    return QString::fromUtf8(QJsonDocument(list).toJson(QJsonDocument::Compact)).chopped(1).mid(1);
}

static QMap<QString, Lines::Line> &known() {
    // Created at its first use, because the files that add lines are initialized in any order.
    static QMap<QString, Lines::Line> lines;
    return lines;
}

Lines::Lines(std::initializer_list<Line> lines) {
    for (const Line &line : lines) {
        const QString name = line.usage.section(' ', 0, 0);
        Q_ASSERT(!known().contains(name));
        known().insert(name, line);
    }
}

const QMap<QString, Lines::Line> &Lines::all() { return known(); }
