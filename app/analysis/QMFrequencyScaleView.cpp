#include "app/analysis/QMFrequencyScaleView.h"

#include "app/analysis/AnalysisTexts.h"
#include "app/display/Looks.h"

#include <QPaintEvent>
#include <QPainter>
#include <algorithm>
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

/// Returns the largest of 1, 2 or 5 times a power of ten that isn't wider than 200 points.
QMFrequencyScaleView::Step QMFrequencyScaleView::step() const {
    const double room = std::max(0.001, 200 * zoomLevel() * _binWidth);
    const double power = std::pow(10, std::floor(std::log10(room)));
    if (2 * power > room)
        return {power, 5};
    return 5 * power > room ? Step{2 * power, 2} : Step{5 * power, 5};
}

void QMFrequencyScaleView::paintEvent(QPaintEvent *event) {
    QMShadedScrollableView::paintEvent(event);
    QPainter painter(this);
    const auto [hertz, subdivisions] = step();
    const int digits = std::max(0, int(-std::floor(std::log10(hertz))));
    drawTicks(painter, event->rect(), spacing(), subdivisions, [this, digits](double position) {
        return tr("%1 Hz").arg(fixedText(position * _binWidth, digits));
    });
}

#include "moc_QMFrequencyScaleView.cpp"
