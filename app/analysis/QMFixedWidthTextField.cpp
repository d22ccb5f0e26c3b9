#include "app/analysis/QMFixedWidthTextField.h"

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
    const QFontMetrics metrics = fontMetrics();
    drawEvenly(&painter, font(), {0, (height() + metrics.ascent() - metrics.descent()) / 2.0}, _text);
}
