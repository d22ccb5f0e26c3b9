#include "framework/controls/QMSeparatorView.h"

#include "framework/editor/QMVelmoraController.h"

#include <QPainter>

QMSeparatorView::QMSeparatorView(QWidget *parent) : QWidget(parent) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
}

void QMSeparatorView::paintEvent(QPaintEvent *) {
    const double right = width();
    const double bottom = height();
    const double middle = bottom / 2;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    const QColor colour = QMVelmoraController::colorForKey("QMInsertionColor");
    painter.setBrush(colour.isValid() ? colour : palette().color(QPalette::Highlight));
    painter.drawRect(QRectF(0, middle - 1.5, right, 3));
    painter.drawPolygon(QPolygonF({{0, 0}, {middle, middle}, {0, bottom}}));
    painter.drawPolygon(QPolygonF({{right, 0}, {right - middle, middle}, {right, bottom}}));
}
