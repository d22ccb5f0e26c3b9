/*
 * Draws a strip of the look's colours between its quietest and loudest level, and gives the same
 * range as tool tip and accessible name.
 */
#include "app/analysis/PaletteLegend.h"

#include "app/display/Looks.h"

#include <QPainter>
#include <cmath>

PaletteLegend::PaletteLegend() { setFixedSize(170, 24); }

void PaletteLegend::setLook(const SonogramLook &look) {
    _look = look;
    setToolTip(tr("From %1 to %2 dB").arg(std::lround(look.quietest())).arg(std::lround(look.loudest())));
    setAccessibleName(toolTip());
    update();
}

void PaletteLegend::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.setFont(labelFont(*this));
    painter.setPen(palette().color(QPalette::WindowText));
    // Room for a level of three digits with its sign, plus a gap of 6. Both sides get the same
    // width, which centres the strip.
    const int label = painter.fontMetrics().horizontalAdvance("-000") + 6;
    const auto number = [](double level) { return QString::number(std::lround(level)); };
    painter.drawText(QRect(0, 0, label - 6, height()), Qt::AlignRight | Qt::AlignVCenter,
                     number(_look.quietest()));
    painter.drawText(QRect(width() - label + 6, 0, label, height()), Qt::AlignLeft | Qt::AlignVCenter,
                     number(_look.loudest()));
    const QRect strip(label, 6, width() - 2 * label, height() - 12);
    // Spreads the colours over the columns in whole numbers: with 256 colours and 100 columns,
    // column 50 takes colour 50 * 255 / 100 = 127.
    for (int x = 0; x < strip.width(); ++x)
        painter.fillRect(strip.x() + x, strip.y(), 1, strip.height(),
                         QColor(_look.colors[size_t(x) * (_look.colors.size() - 1) / size_t(strip.width())]));
    painter.setPen(faintText(*this, 0.3f));
    // An outline reaches one pixel beyond its rectangle at the right and bottom, so the rectangle
    // is made smaller to stay on the strip.
    painter.drawRect(strip.adjusted(0, 0, -1, -1));
}
