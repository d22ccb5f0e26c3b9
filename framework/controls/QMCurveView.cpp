#include "framework/controls/QMCurveView.h"

#include "framework/controls/ViewLooks.h"
#include "framework/editor/QMVelmoraController.h"
#include "platform/base/Numbers.h"

#include <QMouseEvent>
#include <QPainter>
#include <algorithm>
#include <cmath>

static constexpr double Knob = 3; // the radius of a point

QMCurveView::QMCurveView(QWidget *parent) : QWidget(parent) {
    setMouseTracking(true);
    followColours(this, {"QMBackgroundColor", "QMWaveformColor"});
}

void QMCurveView::setCurve(const Curve &decibels) {
    _curve = decibels;
    update();
}

void QMCurveView::setFrequencies(double lowest, double highest) {
    _lowest = lowest;
    _highest = highest;
    update();
}

void QMCurveView::setPoints(const std::vector<double> &frequencies) {
    _points = frequencies;
    update();
}

void QMCurveView::setEnd(double frequency) {
    _end = frequency;
    update();
}

double QMCurveView::xOf(double frequency) const {
    return width() * std::log(frequency / _lowest) / std::log(_highest / _lowest);
}

double QMCurveView::frequencyAt(double x) const {
    return _lowest * std::pow(_highest / _lowest, x / width());
}

double QMCurveView::yOf(double decibels) const {
    return (_maximum - decibels) / (_maximum - _minimum) * height();
}

double QMCurveView::decibelsAt(double y) const {
    return std::clamp(_maximum - y / height() * (_maximum - _minimum), _minimum, _maximum);
}

// --- Painting

void QMCurveView::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.fillRect(rect(), QMVelmoraController::colorForKey("QMBackgroundColor"));
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setFont(labelFont(*this));
    if (_curve)
        paintCurve(painter);
    paintGrid(painter);
    if (_end < _highest)
        painter.fillRect(QRectF(QPointF(xOf(_end), 0), rect().bottomRight() + QPoint(1, 1)),
                         faintText(*this, 0.15F));
    if (_pointer && _curve)
        paintReadOut(painter);
}

static std::vector<double> roundFrequencies() {
    std::vector<double> frequencies;
    for (double decade = 10; decade <= 100'000; decade *= 10)
        for (const double factor : {1, 2, 5})
            frequencies.push_back(decade * factor);
    return frequencies;
}

/// Returns a short text such as 640, 1.3k or 10k.
static QString shortFrequency(double frequency) {
    if (frequency < 1000)
        return QString::number(std::lround(frequency));
    const double thousands =
        frequency < 9950 ? std::round(frequency / 100) / 10 : std::round(frequency / 1000);
    return platform::numberLocale().toString(thousands, 'g', 3) + "k";
}

void QMCurveView::paintGrid(QPainter &painter) const {
    const QFontMetricsF metrics(painter.font());
    const QColor line = faintText(*this, 0.15F), text = faintText(*this, 0.7F);
    const int step = _maximum - _minimum > 40 ? 12 : 6;
    for (int decibels = (int(std::floor(_minimum / step)) + 1) * step; decibels < _maximum;
         decibels += step) {
        const double y = yOf(decibels);
        painter.fillRect(QRectF(0, std::round(y), width(), 1), decibels == 0 ? faintText(*this, 0.4F) : line);
        painter.setPen(text);
        painter.drawText(QPointF(4, y - 3),
                         (decibels > 0 ? "+" : "") + platform::numberLocale().toString(decibels));
    }
    double free = 4 + metrics.horizontalAdvance("-000"); // the labels begin where there is space for them
    for (const double frequency : _points.empty() ? roundFrequencies() : _points) {
        const double x = xOf(frequency), half = metrics.horizontalAdvance(shortFrequency(frequency)) / 2;
        if (x < 0 || x > width())
            continue;
        painter.fillRect(QRectF(std::round(x), 0, 1, height()), line);
        if (x - half < free && _points.empty())
            continue;
        painter.setPen(text);
        painter.drawText(QPointF(std::clamp(x - half, 2.0, width() - 2 * half - 2), height() - 4.0),
                         shortFrequency(frequency));
        free = x + half + 6;
    }
}

void QMCurveView::paintCurve(QPainter &painter) const {
    const QColor colour = QMVelmoraController::colorForKey("QMWaveformColor");
    QPolygonF line;
    for (int x = 0; x <= width(); x++)
        line << QPointF(x, std::clamp(yOf(_curve(frequencyAt(x))), -10.0, height() + 10.0));
    QPolygonF area = line;
    area << QPointF(width(), yOf(_ground)) << QPointF(0, yOf(_ground));
    QColor light = colour;
    light.setAlphaF(0.15F);
    painter.setPen(Qt::NoPen);
    painter.setBrush(light);
    painter.drawPolygon(area);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(colour, 2));
    painter.drawPolyline(line);
    painter.setPen(QPen(colour, 1.5));
    painter.setBrush(QMVelmoraController::colorForKey("QMBackgroundColor"));
    for (const double frequency : _points)
        painter.drawEllipse(QPointF(xOf(frequency), yOf(_curve(frequency))), Knob, Knob);
}

/// Shows the value of the curve at the pointer, or at the point that is being dragged.
void QMCurveView::paintReadOut(QPainter &painter) const {
    const double frequency = _dragged ? _points[size_t(*_dragged)] : frequencyAt(_pointer->x());
    const QString text = tr("%1 Hz, %2 dB")
                             .arg(platform::numberLocale().toString(std::lround(frequency)),
                                  platform::numberLocale().toString(_curve(frequency), 'f', 1));
    const QFontMetricsF metrics(painter.font());
    QRectF place(0, 0, metrics.horizontalAdvance(text) + 8, metrics.height() + 4);
    place.moveBottomLeft(*_pointer + QPointF(10, -6));
    if (place.right() > width())
        place.moveRight(_pointer->x() - 10);
    place.moveTop(std::max(place.top(), 2.0));
    QColor ground = QMVelmoraController::colorForKey("QMBackgroundColor");
    ground.setAlphaF(0.85F);
    painter.setPen(Qt::NoPen);
    painter.setBrush(ground);
    painter.drawRoundedRect(place, 3, 3);
    painter.setPen(faintText(*this, 1));
    painter.drawText(place, Qt::AlignCenter, text);
}

// --- The mouse

/// Returns the point that is close enough to the pointer to be meant.
std::optional<int> QMCurveView::pointAt(const QPointF &place) const {
    for (size_t i = 0; i < _points.size(); i++)
        if (std::hypot(place.x() - xOf(_points[i]), place.y() - yOf(_curve(_points[i]))) < 4 * Knob)
            return int(i);
    return {};
}

void QMCurveView::mousePressEvent(QMouseEvent *event) {
    if (event->button() == Qt::LeftButton)
        _dragged = pointAt(event->position());
    update();
}

void QMCurveView::mouseMoveEvent(QMouseEvent *event) {
    _pointer = event->position();
    if (_dragged) {
        const double step = event->modifiers() & Qt::ShiftModifier ? 0.1 : 0.5;
        Q_EMIT pointMoved(*_dragged, std::round(decibelsAt(event->position().y()) / step) * step);
    }
    setCursor(_dragged || pointAt(*_pointer) ? Qt::SizeVerCursor : Qt::ArrowCursor);
    update();
}

void QMCurveView::mouseReleaseEvent(QMouseEvent *) {
    _dragged.reset();
    update();
}

void QMCurveView::mouseDoubleClickEvent(QMouseEvent *event) {
    if (const auto point = pointAt(event->position()))
        Q_EMIT pointReset(*point);
}

void QMCurveView::leaveEvent(QEvent *) {
    _pointer.reset();
    update();
}

#include "moc_QMCurveView.cpp"
