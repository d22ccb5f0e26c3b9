#include "app/display/QMScrollableView.h"

#include <cmath>

void QMScrollableView::setRate(double rate) {
    if (rate == _rate)
        return;
    _rate = rate;
    viewChanged();
}

void QMScrollableView::setZoomLevel(double zoom, double offset) {
    if (zoom == _zoomLevel && offset == _offset)
        return;
    _zoomLevel = zoom;
    _offset = offset;
    const double pixel = zoom / devicePixelRatioF();
    _drawnOffset = std::round(offset / pixel) * pixel;
    viewChanged();
}

double QMScrollableView::columnAt(double position) const {
    constexpr double RoundingError = 1e-3;
    return std::floor(posToScreen(position) * devicePixelRatioF() + RoundingError) / devicePixelRatioF();
}

#include "moc_QMScrollableView.cpp"
