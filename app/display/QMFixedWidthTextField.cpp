#include "app/display/QMFixedWidthTextField.h"

#include "app/display/Looks.h"

#include <QPainter>
#include <cmath>

QMFixedWidthTextField::QMFixedWidthTextField(const QString &widest, double size) {
    QFont larger = font();
    larger.setPointSizeF(larger.pointSizeF() * size);
    setFont(larger);
    setFixedSize(int(std::ceil(drawEvenly(nullptr, larger, {}, widest))), fontMetrics().height() + 4);
}

void QMFixedWidthTextField::setText(const QString &text) {
    if (text == _text)
        return;
    _text = text;
    setAccessibleName(text);
    update();
}

void QMFixedWidthTextField::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.setPen(palette().color(QPalette::WindowText));
    drawEvenly(painter, rect(), Qt::AlignLeft, _text);
}
