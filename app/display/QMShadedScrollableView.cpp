#include "app/display/QMShadedScrollableView.h"

#include "app/display/Looks.h"
#include "platform/desktop/Appearance.h"

#include <QPaintEvent>
#include <QPainter>
#include <algorithm>
#include <cmath>

QMShadedScrollableView::QMShadedScrollableView(QWidget *parent) : QMScrollableView(parent) {
    setAttribute(Qt::WA_OpaquePaintEvent);
}

void QMShadedScrollableView::paintEvent(QPaintEvent *event) {
    QPainter painter(this);
    painter.fillRect(event->rect(), palette().window());
    if (!platform::OnPaper::isActive())
        painter.fillRect(event->rect(), faintText(*this, 0.03f));
    painter.fillRect(0, height() - 1, width(), 1, faintText(*this, 0.2f));
}

void QMShadedScrollableView::drawTicks(QPainter &painter, const QRect &exposed, double spacing,
                                       int subdivisions, const std::function<QString(double)> &label) const {
    const double distance = spacing / zoomLevel(); // between large ticks, in points
    if (!(distance >= 1))
        return;
    painter.setFont(labelFont(*this));
    const double baseline = height() - 3 - painter.fontMetrics().descent();
    const QColor large = faintText(*this, 0.6f), small = faintText(*this, 0.3f);
    // Begins one tick earlier, because labels extend to the right of their tick.
    const double first = std::max(0.0, std::floor(screenToPos(exposed.left()) / spacing) - 1);
    const double last = screenToPos(exposed.right() + 1) / spacing;
    for (double index = first; index <= last; ++index) {
        for (int part = 1; part < subdivisions; ++part)
            painter.fillRect(QRectF(columnAt((index + double(part) / subdivisions) * spacing), 0, 1, 6),
                             small);
        const double x = columnAt(index * spacing);
        painter.fillRect(QRectF(x, 0, 1, 8), large);
        painter.setPen(palette().color(QPalette::WindowText));
        const QString text = label(index * spacing);
        const QPointF place(x + 6, baseline); // clear of a play head at the tick
        // Leaves out labels without enough room: "100" would look like "10".
        if (place.x() + drawEvenly(nullptr, painter.font(), place, text) <= width())
            drawEvenly(&painter, painter.font(), place, text);
    }
}
