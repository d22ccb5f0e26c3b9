#include "app/shell/DropPlace.h"

#include "platform/desktop/Appearance.h"

#include <QPainter>
#include <QWidget>

static constexpr int ArrowSide = 32; // points

void DropPlace::paint(QPainter &painter, const QWidget &view, const QRect &place) const {
    const QColor highlight = view.palette().color(QPalette::Highlight),
                 faint = view.palette().color(QPalette::PlaceholderText);
    const bool isMarked = isHovered || hasFocus;
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(
        QPen(isMarked ? highlight : faint, isMarked ? 2 : 1.5, isHovered ? Qt::SolidLine : Qt::DashLine));
    if (isHovered) {
        QColor ground = highlight;
        ground.setAlphaF(0.12F);
        painter.setBrush(ground);
    }
    painter.drawRoundedRect(QRectF(place).adjusted(2, 2, -2, -2), 8, 8);

    const int line = view.fontMetrics().height() + 4, lines = explanation.isEmpty() ? 1 : 2;
    const int top = place.top() + (place.height() - ArrowSide - lines * line) / 2;
    platform::tintedIcon(":/icons/drop.svg")
        .paint(&painter, {place.center().x() - ArrowSide / 2, top, ArrowSide, ArrowSide}, Qt::AlignCenter,
               view.isEnabled() ? QIcon::Normal : QIcon::Disabled);
    const QRect first(place.left() + 8, top + ArrowSide, place.width() - 16, line);
    painter.setPen(view.palette().color(QPalette::WindowText));
    painter.drawText(first, Qt::AlignCenter, text);
    painter.setPen(faint);
    painter.drawText(first.translated(0, line), Qt::AlignCenter, explanation);
}
