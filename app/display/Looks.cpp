#include "app/display/Looks.h"

#include "app/display/QMScrollableView.h"
#include "framework/model/QMSummary.h"
#include "platform/base/Numbers.h"
#include "platform/desktop/Appearance.h"

#include <QCoreApplication>
#include <QImage>
#include <QPainter>
#include <QWidget>
#include <algorithm>
#include <cmath>

double drawEvenly(QPainter *painter, const QFont &font, const QPointF &baseline, const QString &text) {
    const QFontMetricsF metrics(font);
    double digit = 0, x = baseline.x();
    for (char each = '0'; each <= '9'; ++each)
        digit = std::max(digit, metrics.horizontalAdvance(QLatin1Char(each)));
    for (const QChar character : text) {
        const double own = metrics.horizontalAdvance(character), width = character.isDigit() ? digit : own;
        if (painter)
            painter->drawText(QPointF(x + (width - own) / 2, baseline.y()), character);
        x += width;
    }
    return x - baseline.x();
}

void drawEvenly(QPainter &painter, const QRect &place, Qt::Alignment alignment, const QString &text) {
    const QFontMetrics metrics = painter.fontMetrics();
    const double room =
        alignment & Qt::AlignHCenter ? place.width() - drawEvenly(nullptr, painter.font(), {}, text) : 0;
    const int below = (place.height() + metrics.ascent() - metrics.descent()) / 2;
    drawEvenly(&painter, painter.font(), {place.left() + room / 2, double(place.top() + below)}, text);
}

QString gainText(double gain) {
    return gain > 0 ? QCoreApplication::translate("Looks", "%1 dB")
                          .arg(platform::shownNumber(20 * std::log10(gain), 1))
                    : QCoreApplication::translate("Looks", "silent");
}

void paintHaloed(QPainter &painter, const QRectF &line, const QColor &colour, const QColor &ground) {
    painter.fillRect(withHalo(line), ground);
    painter.fillRect(line, colour);
}

void paintPeak(QPainter &painter, const QMPeak &peak, const QRectF &column, const QColor &colour) {
    if (peak.low > peak.high)
        return;
    const double high = std::min(1.0, double(peak.high)), low = std::max(-1.0, double(peak.low));
    const double half = column.height() / 2;
    painter.fillRect(QRectF(column.x(), column.center().y() - high * half, column.width(),
                            std::max((high - low) * half, 1.0)),
                     colour);
}

/// There may be thousands of markers, and translucent lines are slow to draw. So all lines are drawn into a
/// picture with a single row, which is stretched to the height of the view.
void paintMarkers(QPainter &painter, const QMMarkerList &markers, const QMScrollableView &view,
                  const QRect &exposed) {
    const QMMarkerList::Markers shown = markers.markersFrom(int64_t(view.screenToPos(exposed.left() - 1)),
                                                            int64_t(view.screenToPos(exposed.right() + 2)));
    if (shown.empty())
        return;
    const bool dark = platform::Appearance::shared().isDark();
    const double scale = view.devicePixelRatioF();
    QImage row(int(std::ceil(view.width() * scale)), 1, QImage::Format_ARGB32_Premultiplied);
    row.fill(Qt::transparent);
    row.setDevicePixelRatio(scale);
    QPainter columns(&row);
    for (const QMMarker &marker : shown)
        columns.fillRect(QRectF(view.columnAt(double(marker.position)), 0, 1, 1),
                         QMMarker::colorForIndex(marker.colorIndex, dark));
    columns.end();
    painter.setOpacity(0.5 * double(markerOpacity(markers.markers(), view)));
    painter.drawImage(QRectF(0, 0, row.width() / scale, view.height()), row, QRectF(row.rect()));
    painter.setOpacity(1);
}

float markerOpacity(const QMMarkerList::Markers &markers, const QMScrollableView &view) {
    constexpr double Roomy = 8, Faintest = 0.15;
    if (markers.empty())
        return 1;
    const double way = double(markers.back().position - markers.front().position) / view.zoomLevel();
    const double distance = std::max(way, double(view.width())) / double(markers.size());
    return float(std::clamp(distance / Roomy, Faintest, 1.0));
}
