#include "framework/controls/ShadedText.h"

#include <QFontMetricsF>
#include <QPainter>
#include <algorithm>

void drawShadedText(QPainter &painter, const QRectF &bounds, const QString &text, double pixels) {
    const QRectF veil = bounds.adjusted(4, 4, -4, -4);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor::fromRgbF(0, 0, 0, 0.7f));
    painter.drawRoundedRect(veil, 8, 8);

    QFont font = painter.font();
    font.setBold(true);
    font.setPixelSize(int(pixels));
    const QSizeF needed = QFontMetricsF(font).size(Qt::TextSingleLine, text);
    const double scale =
        std::min({1.0, (veil.width() - 8) / needed.width(), veil.height() / needed.height()});
    font.setPixelSize(std::max(1, int(pixels * scale)));
    painter.setFont(font);
    painter.setPen(Qt::white);
    painter.drawText(veil, Qt::AlignCenter | Qt::TextSingleLine, text);
    painter.restore();
}
