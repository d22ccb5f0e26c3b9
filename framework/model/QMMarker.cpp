#include "framework/model/QMMarker.h"

#include "platform/system/UserDefaults.h"

#include <QCoreApplication>
#include <QRegularExpression>
#include <algorithm>
#include <array>
#include <cmath>

using platform::UserDefaults;

QColor QMMarker::colorForIndex(int index, bool dark) {
    static const std::array<QColor, Colors> light = {
        QColor::fromRgbF(0, 0, 0), QColor::fromRgbF(1, 0, 0),        QColor::fromRgbF(0, 0.6F, 0),
        QColor::fromRgbF(0, 0, 1), QColor::fromRgbF(0, 0.65F, 0.8F), QColor::fromRgbF(1, 0, 1)};
    static const std::array<QColor, Colors> onDark = {
        QColor::fromRgbF(0.9F, 0.9F, 0.9F), QColor::fromRgbF(1, 0, 0),        QColor::fromRgbF(0, 1, 0),
        QColor::fromRgbF(0.1F, 0.4F, 1),    QColor::fromRgbF(0, 0.65F, 0.8F), QColor::fromRgbF(1, 0, 1)};
    return (dark ? onDark : light)[index < 0 || index >= Colors ? 0 : size_t(index)];
}

// The last name is stored as a template, in which a placeholder such as %02d stands for its number, and every
// other percent sign is doubled. These settings come from the user, so this code parses them itself, and
// never passes them to a function that interprets them.

static const QRegularExpression &placeholder() {
    static const QRegularExpression expression("%%|%0?(\\d{0,2})l?l?d");
    return expression;
}

static QString filled(const QString &nameTemplate, qint64 number) {
    QString name;
    qsizetype end = 0;
    for (auto matches = placeholder().globalMatch(nameTemplate); matches.hasNext();) {
        const QRegularExpressionMatch match = matches.next();
        name += nameTemplate.mid(end, match.capturedStart() - end);
        if (match.captured() == "%%")
            name += '%';
        else
            name += QString::number(number).rightJustified(match.captured(1).toInt(), '0');
        end = match.capturedEnd();
    }
    return name + nameTemplate.mid(end);
}

/// Returns the template and the number of a name.
static QVariantMap analyzeName(const QString &name) {
    static const QRegularExpression digits("[0-9]{1,18}");
    const QRegularExpressionMatch match = digits.match(name);
    const auto literal = [](QString text) { return text.replace('%', "%%"); };
    if (!match.hasMatch())
        return {{"name", name.isEmpty() ? name : literal(name) + " %d"}, {"index", 1}};
    const QString number = "%0" + QString::number(match.capturedLength()) + 'd';
    return {
        {"name", literal(name.left(match.capturedStart())) + number + literal(name.mid(match.capturedEnd()))},
        {"index", match.captured().toLongLong()}};
}

QMMarker QMMarker::markerAt(int64_t position) {
    UserDefaults &defaults = UserDefaults::standard();
    const QVariantMap last = defaults.value("QMMarkerName").toMap();
    const QString nameTemplate = last["name"].toString();
    const QMMarker marker{nameTemplate.isEmpty() ? nameWithNumber(1)
                                                 : filled(nameTemplate, last["index"].toLongLong() + 1),
                          position, int(defaults.integer("QMMarkerColor"))};
    marker.save();
    return marker;
}

QString QMMarker::nameWithNumber(size_t number) {
    return QCoreApplication::translate("QMMarker", "Marker 01")
        .replace("01", QString::number(number).rightJustified(2, '0'));
}

void QMMarker::save() const {
    UserDefaults::standard().setValue("QMMarkerColor", colorIndex);
    UserDefaults::standard().setValue("QMMarkerName", analyzeName(name));
}

int64_t scaledPosition(int64_t position, double ratio) { return std::llround(double(position) * ratio); }
