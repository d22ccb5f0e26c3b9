#include "platform/base/PropertyListForms.h"

#include <QDateTime>
#include <QXmlStreamReader>
#include <algorithm>
#include <cmath>

namespace platform {

namespace {

/// Property lists contain "+infinity", but Qt reads "inf".
double realIn(QString text, bool *isReal) {
    return text.replace(QLatin1String("infinity"), QLatin1String("inf"), Qt::CaseInsensitive)
        .toDouble(isReal);
}

class XmlReader {
public:
    explicit XmlReader(const QByteArray &bytes) : _xml(bytes) {}

    QVariant read() {
        if (!_xml.readNextStartElement())
            return {};
        if (_xml.name() == QLatin1String("plist") && !_xml.readNextStartElement())
            return {};
        return value(0);
    }

private:
    /// Reads the value of the element that has just begun, up to its end.
    QVariant value(int depth) {
        if (depth > DeepestPropertyList)
            return {};
        const QString type = _xml.name().toString();
        if (type == QLatin1String("array"))
            return list(depth);
        if (type == QLatin1String("dict"))
            return map(depth);
        const QString text = _xml.readElementText();
        return _xml.hasError() ? QVariant() : leaf(type, text);
    }

    static QVariant leaf(const QString &type, const QString &text) {
        bool isNumber = true;
        QVariant value;
        if (type == QLatin1String("string"))
            value = text;
        else if (type == QLatin1String("true") || type == QLatin1String("false"))
            value = type == QLatin1String("true");
        else if (type == QLatin1String("integer"))
            value = integer(text, &isNumber);
        else if (type == QLatin1String("real"))
            value = realIn(text, &isNumber);
        else if (type == QLatin1String("date"))
            value = date(text);
        else if (type == QLatin1String("data"))
            value = QByteArray::fromBase64(text.toLatin1());
        return isNumber ? value : QVariant();
    }

    static QVariant integer(const QString &text, bool *isNumber) {
        const qint64 number = text.toLongLong(isNumber);
        return *isNumber ? QVariant(number) : QVariant(text.toULongLong(isNumber));
    }

    static QVariant date(const QString &text) {
        const QDateTime date = QDateTime::fromString(text.trimmed(), Qt::ISODate);
        return date.isValid() ? QVariant(date) : QVariant();
    }

    QVariant list(int depth) {
        QVariantList list;
        while (_xml.readNextStartElement()) {
            list.append(value(depth + 1));
            if (!list.last().isValid())
                return {};
        }
        return _xml.hasError() ? QVariant() : list;
    }

    QVariant map(int depth) {
        QVariantMap map;
        while (_xml.readNextStartElement()) {
            if (_xml.name() != QLatin1String("key"))
                return {};
            const QString key = _xml.readElementText();
            const QVariant value = _xml.readNextStartElement() ? this->value(depth + 1) : QVariant();
            if (!value.isValid())
                return {};
            map.insert(key, value);
        }
        return _xml.hasError() ? QVariant() : map;
    }

    QXmlStreamReader _xml;
};

class XmlWriter {
public:
    std::optional<QByteArray> write(const QVariant &value) {
        add(value, 0);
        if (_failed)
            return std::nullopt;
        return R"(<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
)" + _bytes + "</plist>\n";
    }

private:
    void add(const QVariant &value, int depth) {
        _failed |= depth > DeepestPropertyList;
        if (_failed)
            return;
        switch (kindOf(value)) {
        case ValueKind::Bool:
            return addLine(depth, value.toBool() ? "<true/>" : "<false/>");
        case ValueKind::Integer:
            return addElement(depth, "integer", value.toString());
        case ValueKind::Real:
            return addElement(depth, "real", realText(value.toDouble()));
        case ValueKind::Text:
            return addElement(depth, "string", value.toString());
        case ValueKind::Data:
            return addElement(depth, "data", QString::fromLatin1(value.toByteArray().toBase64()));
        case ValueKind::Date:
            return addDate(value.toDateTime(), depth);
        case ValueKind::List:
            return addList(value.toList(), depth);
        case ValueKind::Map:
            return addMap(value.toMap(), depth);
        case ValueKind::None:
        case ValueKind::Reference:
            _failed = true;
        }
    }

    static QString realText(double value) {
        if (std::isinf(value))
            return value > 0 ? QStringLiteral("+infinity") : QStringLiteral("-infinity");
        return QString::number(value, 'g', QLocale::FloatingPointShortest);
    }

    void addDate(const QDateTime &date, int depth) {
        const QString text = date.toUTC().toString(Qt::ISODate);
        _failed |= text.isEmpty(); // the date is before the year 0, or after 9999
        addElement(depth, "date", text);
    }

    void addList(const QVariantList &list, int depth) {
        addLine(depth, "<array>");
        for (const QVariant &value : list)
            add(value, depth + 1);
        addLine(depth, "</array>");
    }

    void addMap(const QVariantMap &map, int depth) {
        addLine(depth, "<dict>");
        for (const auto &[key, value] : map.asKeyValueRange()) {
            if (!value.isValid())
                continue;
            addElement(depth + 1, "key", key);
            add(value, depth + 1);
        }
        addLine(depth, "</dict>");
    }

    void addElement(int depth, const QByteArray &name, const QString &text) {
        _failed |= std::any_of(text.begin(), text.end(), isUnknownToXml);
        // XML readers treat a plain carriage return as the end of a line.
        const QByteArray escaped = text.toHtmlEscaped().toUtf8().replace('\r', "&#13;");
        addLine(depth, '<' + name + '>' + escaped + "</" + name + '>');
    }

    static bool isUnknownToXml(QChar c) {
        return (c < QLatin1Char(' ') && c != QLatin1Char('\t') && c != QLatin1Char('\n') &&
                c != QLatin1Char('\r')) ||
               c >= QChar(0xfffe);
    }

    void addLine(int depth, const QByteArray &line) { _bytes += QByteArray(depth, '\t') + line + '\n'; }

    QByteArray _bytes;
    bool _failed = false;
};

} // namespace

QVariant readXmlPropertyList(const QByteArray &bytes) { return XmlReader(bytes).read(); }

std::optional<QByteArray> writeXmlPropertyList(const QVariant &value) { return XmlWriter().write(value); }

} // namespace platform
