#include "app/markers/MarkerEditing.h"

#include "platform/desktop/Appearance.h"

#include <QComboBox>
#include <QCoreApplication>
#include <QPainter>
#include <QRegularExpression>
#include <algorithm>

void replaceMarker(QMMarkerList &markers, const QMMarker &marker, const std::optional<QMMarker> &by) {
    const auto there = markers.markersFrom(marker.position, marker.position);
    if (by == marker || std::ranges::find(there, marker) == there.end())
        return;
    if (!by)
        return markers.removeMarker(marker);
    markers.replaceMarker(marker, *by);
    by->save();
}

void addMarker(QMMarkerList &markers, const QMMarker &marker) {
    markers.addMarker(marker);
    marker.save();
}

QString markerColorName(int colorIndex) {
    constexpr const char *names[QMMarker::Colors] = {
        QT_TRANSLATE_NOOP("MarkerColors", "Standard"), QT_TRANSLATE_NOOP("MarkerColors", "Red"),
        QT_TRANSLATE_NOOP("MarkerColors", "Green"),    QT_TRANSLATE_NOOP("MarkerColors", "Blue"),
        QT_TRANSLATE_NOOP("MarkerColors", "Cyan"),     QT_TRANSLATE_NOOP("MarkerColors", "Magenta")};
    return QCoreApplication::translate("MarkerColors", names[colorIndex]);
}

void addMarkerColors(QComboBox *box) {
    for (int index = 0; index < QMMarker::Colors; ++index)
        box->addItem(markerColorIcon(index), markerColorName(index));
}

QIcon markerColorIcon(int colorIndex) {
    QPixmap dot(64, 64); // larger than it is shown, so that it looks sharp on every screen
    dot.fill(Qt::transparent);
    QPainter painter(&dot);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QMMarker::colorForIndex(colorIndex, platform::Appearance::shared().isDark()));
    painter.drawEllipse(10, 10, 44, 44);
    return dot;
}

MarkerNames::MarkerNames(const QString &first) : _before(first) {
    static const QRegularExpression digits("[0-9]{1,18}");
    const QRegularExpressionMatch match = digits.match(first);
    if (!match.hasMatch())
        return;
    _before = first.left(match.capturedStart());
    _after = first.mid(match.capturedEnd());
    _number = match.captured().toLongLong();
    _digits = match.capturedLength();
}

QString MarkerNames::next() {
    if (_digits == 0)
        return _before;
    return _before + QString::number(_number++).rightJustified(_digits, '0') + _after;
}
