#include "app/analysis/QMFrequencyScaleView.h"

#include "app/display/Looks.h"

#include <QPaintEvent>
#include <QPainter>
#include <cmath>

QMFrequencyScaleView::QMFrequencyScaleView(QWidget *parent) : QMShadedScrollableView(parent) {
    setAccessibleName(tr("Frequencies"));
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

QSize QMFrequencyScaleView::sizeHint() const { return {400, QFontMetrics(labelFont(*this)).height() + 10}; }

void QMFrequencyScaleView::setBinWidth(double hertz) {
    _binWidth = hertz;
    update();
}

/// 1, 2 or 5 times a power of ten from 10 Hz on, and no more than fits into 200 points.
QMFrequencyScaleView::Step QMFrequencyScaleView::step() const {
    const double room = std::max(10.0, 200 * zoomLevel() * _binWidth);
    const double power = std::pow(10, std::floor(std::log10(room)));
    if (2 * power > room)
        return {power, 5};
    return 5 * power > room ? Step{2 * power, 2} : Step{5 * power, 5};
}

void QMFrequencyScaleView::paintEvent(QPaintEvent *event) {
    QMShadedScrollableView::paintEvent(event);
    QPainter painter(this);
    drawTicks(painter, event->rect(), spacing(), step().subdivisions,
              [this](double position) { return tr("%1 Hz").arg(std::lround(position * _binWidth)); });
}

#include "moc_QMFrequencyScaleView.cpp"
