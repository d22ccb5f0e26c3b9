#include "app/analysis/live/LiveView.h"

#include "framework/controls/ViewLooks.h"
#include "framework/editor/QMVelmoraController.h"

#include <QEvent>
#include <QPaintEvent>
#include <QPainter>
#include <algorithm>
#include <cmath>

LiveView::LiveView() {
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMinimumSize(200, 120);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    followColours(this, {"QMBackgroundColor", "QMShadeColor", "QMWaveformColor", "QMInsertionColor"},
                  [this] { arrange(); });
}

double LiveView::scale() const { return std::max(1.0, std::min(height() / 400.0, width() / 700.0)); }

void LiveView::setMessage(const QString &message) {
    if (message != std::exchange(_message, message))
        update();
}

void LiveView::resizeEvent(QResizeEvent *) { arrange(); }

void LiveView::changeEvent(QEvent *event) {
    QWidget::changeEvent(event);
    if (event->type() == QEvent::PaletteChange || event->type() == QEvent::FontChange)
        arrange();
}

static QFont scaledFont(const QWidget &view, double scale) {
    QFont font = labelFont(view);
    font.setPixelSize(int(std::lround(font.pixelSize() * scale)));
    return font;
}

void LiveView::arrange() {
    const QFontMetrics metrics(scaledFont(*this, scale()));
    int left = 0;
    for (const Line &row : rows())
        left = std::max(left, metrics.horizontalAdvance(row.label));
    const int gap = int(6 * scale()), half = metrics.height() / 2;
    _plot = rect().adjusted(left + 2 * gap, half + 2, -std::max(2 * gap, half), -metrics.height() - gap);
    _background = {};
    update();
}

/// Paints the background with lines and labels. Labels at the ends are moved into the view.
void LiveView::paintBackground() {
    const double pixels = devicePixelRatioF();
    _background = QPixmap((QSizeF(size()) * pixels).toSize());
    _background.setDevicePixelRatio(pixels);
    _background.fill(palette().color(QPalette::Window));
    QPainter painter(&_background);
    painter.translate(_plot.topLeft());
    painter.fillRect(QRect({}, _plot.size()), QMVelmoraController::colorForKey("QMBackgroundColor"));
    paintGround(painter);

    painter.setFont(scaledFont(*this, scale()));
    painter.setPen(palette().color(QPalette::WindowText));
    const QColor faint = faintText(*this, 0.14f);
    const QFontMetrics metrics = painter.fontMetrics();
    const double thick = std::round(scale()), gap = 6 * scale();
    double free = 0; // labels without enough room are left out
    for (const auto &[place, label] : columns()) {
        const double x = std::floor(place * (_plot.width() - thick));
        painter.fillRect(QRectF(x, 0, thick, _plot.height()), faint);
        const double width = metrics.horizontalAdvance(label);
        const double from = std::clamp(x - width / 2, 0.0, this->width() - _plot.x() - width);
        if (label.isEmpty() || from < free)
            continue;
        painter.drawText(QPointF(from, _plot.height() + gap / 2 + metrics.ascent()), label);
        free = from + width + gap;
    }
    for (const auto &[place, label] : rows()) {
        const double y = std::floor((1 - place) * (_plot.height() - thick));
        painter.fillRect(QRectF(0, y, _plot.width(), thick), faint);
        painter.drawText(QPointF(-gap - metrics.horizontalAdvance(label), y + metrics.capHeight() / 2.0),
                         label);
    }
}

void LiveView::paintEvent(QPaintEvent *event) {
    if (_background.isNull() || _background.devicePixelRatio() != devicePixelRatioF())
        paintBackground();
    QPainter painter(this);
    const QRectF part = event->rect();
    const double pixels = devicePixelRatioF();
    painter.drawPixmap(part, _background, {part.topLeft() * pixels, part.size() * pixels});
    painter.setClipRect(_plot);
    painter.translate(_plot.topLeft());
    if (_message.isEmpty())
        return paintPlot(painter, event->rect().translated(-_plot.topLeft()).intersected({{}, _plot.size()}));
    painter.setFont(scaledFont(*this, 1.3 * scale()));
    painter.setPen(palette().color(QPalette::WindowText));
    painter.drawText(QRect({}, _plot.size()), Qt::AlignCenter | Qt::TextWordWrap, _message);
}

void LiveView::shadeLanes(QPainter &painter, int lanes) const {
    const QColor shade = QMVelmoraController::colorForKey("QMShadeColor");
    const double lane = double(_plot.height()) / lanes;
    for (int i = 0; i < lanes; ++i)
        painter.fillRect(QRectF(0, i * lane, _plot.width(), lane / 2), shade);
}
