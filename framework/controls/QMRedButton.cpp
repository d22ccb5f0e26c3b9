#include "framework/controls/QMRedButton.h"

#include "platform/desktop/OwnViews.h"

#include <QPainter>

void QMRedButton::setRed(bool red) {
    if (_red == red)
        return;
    _red = red;
    platform::describe(this, red ? tr("Clipped") : QString());
    update();
}

void QMRedButton::paintEvent(QPaintEvent *event) {
    QPushButton::paintEvent(event);
    if (!_red)
        return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(255, 0, 0, 77));
    painter.drawRoundedRect(rect().adjusted(0, 1, 0, -1), 3, 3);
}
