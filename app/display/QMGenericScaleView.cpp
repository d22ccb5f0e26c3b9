#include "app/display/QMGenericScaleView.h"

#include "app/display/Looks.h"

#include <QPainter>
#include <algorithm>
#include <cmath>

double QMGenericScaleView::axisLength() const {
    return (isHorizontal() ? width() : height()) - _bottomMargin - _topMargin;
}

double QMGenericScaleView::distance(double value) const {
    const double part =
        _logarithmic ? std::log(value / _min) / std::log(_max / _min) : (value - _min) / (_max - _min);
    return part * axisLength();
}

/// Returns the smallest of 1, 2 or 5 times a power of ten that isn't below `least`.
static double roundStep(double least) {
    const double power = std::pow(10, std::floor(std::log10(least)));
    for (const double factor : {1, 2, 5})
        if (factor * power >= least)
            return factor * power;
    return 10 * power;
}

/// Returns round values that are at least `spacing` points apart. On a logarithmic axis, they are octaves of
/// 1000, or else powers of ten.
std::vector<double> QMGenericScaleView::ticks(double spacing) const {
    constexpr double RoundingError = 1e-6;
    std::vector<double> values;
    if (!(_max > _min) || axisLength() < spacing || (_logarithmic && _min <= 0))
        return values;
    if (!_logarithmic) {
        const double step = roundStep((_max - _min) * spacing / axisLength());
        for (double index = 0.0 + std::ceil(_min / step - RoundingError);
             index * step <= _max + RoundingError * step; ++index)
            values.push_back(index * step);
        return values;
    }
    const double least = std::log(_max / _min) * spacing / axisLength();
    double factor = 2;
    if (std::log(factor) < least)
        for (factor = 10; std::log(factor) < least;)
            factor *= 10;
    const auto steps = [factor](double value) { return std::log(value / 1000) / std::log(factor); };
    for (double index = std::ceil(steps(_min) - RoundingError); index <= steps(_max) + RoundingError; ++index)
        values.push_back(1000 * std::pow(factor, index));
    return values;
}

QString QMGenericScaleView::labelFor(double value) const {
    return _label ? _label(value, _max) : QString::number(value);
}

std::vector<double> QMGenericScaleView::labelled() const {
    const double widest = QFontMetrics(labelFont(*this)).horizontalAdvance(labelFor(_max)) + 12;
    return ticks(isHorizontal() ? std::max(40.0, widest) : 40);
}

double QMGenericScaleView::placeOf(double value) const {
    const double last = (isHorizontal() ? width() : height()) - 1;
    const double along = std::min(std::floor(_bottomMargin + distance(value)), last);
    return isHorizontal() ? along : last - along;
}

void QMGenericScaleView::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.setFont(labelFont(*this));
    painter.setPen(palette().color(QPalette::WindowText));
    const QFontMetrics metrics(painter.font(), this);
    for (const double value : labelled()) {
        const QString label = labelFor(value);
        const QSizeF size = metrics.size(Qt::TextSingleLine, label);
        const double place = placeOf(value);
        QRectF tick(place, 0, 1, 5), text(QPointF(place - size.width() / 2, 7), size);
        if (!isHorizontal()) {
            tick = QRectF(width() - 5, place, 5, 1);
            text.moveTopRight({width() - 8.0, tick.top() - size.height() / 2});
        }
        // Keeps the first and the last label within the view.
        text.moveLeft(std::clamp(text.left(), 0.0, std::max(0.0, width() - size.width())));
        text.moveTop(std::clamp(text.top(), 0.0, std::max(0.0, height() - size.height())));
        painter.fillRect(tick, faintText(*this, 0.5f));
        painter.drawText(text, Qt::AlignCenter | Qt::TextSingleLine, label);
    }
}
