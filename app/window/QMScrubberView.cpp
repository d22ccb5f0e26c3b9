/*
 * Paints peaks as columns spread over the width, with the play head as a line above them. A resize
 * is only announced; until setData brings new peaks, the old ones are stretched. The mouse doesn't
 * move the line either: it emits a position, and the line follows when setPosition is called.
 */
#include "app/window/QMScrubberView.h"

#include "app/display/Looks.h"
#include "framework/editor/QMVelmoraController.h"

#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <algorithm>

QMScrubberView::QMScrubberView(QWidget *parent) : QWidget(parent) {
    setAccessibleName(tr("Playback Position"));
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    followColours(this, {"QMBackgroundColor", "QMWaveformColor", "QMPlaybackColor"});
}

void QMScrubberView::setData(const std::vector<QMPeak> &peaks) {
    _peaks = peaks;
    update();
}

void QMScrubberView::setPosition(std::optional<double> position) {
    if (position == _position)
        return;
    _position = position;
    update();
}

void QMScrubberView::resizeEvent(QResizeEvent *) { Q_EMIT resized(); }

void QMScrubberView::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    QPainterPath outline;
    outline.addRoundedRect(rect(), 5, 5);
    painter.setClipPath(outline);
    painter.setRenderHint(QPainter::Antialiasing, false);
    painter.fillRect(rect(), QMVelmoraController::colorForKey("QMBackgroundColor"));

    const QColor colour = QMVelmoraController::colorForKey("QMWaveformColor");
    // At a width of 310, 620 peaks get half a point each. Without peaks the quotient is unused,
    // because the loop doesn't run.
    const double column = double(width()) / double(_peaks.size());
    for (size_t index = 0; index < _peaks.size(); ++index)
        paintPeak(painter, _peaks[index], {double(index) * column, 0, column, double(height())}, colour);
    if (_position)
        painter.fillRect(QRectF(*_position * width() - 1, 0, 2, height()),
                         QMVelmoraController::colorForKey("QMPlaybackColor"));
}

// A press is treated as a move, so a click is enough to jump.
void QMScrubberView::mousePressEvent(QMouseEvent *event) { mouseMoveEvent(event); }

void QMScrubberView::mouseMoveEvent(QMouseEvent *event) {
    // A drag goes on outside the widget, so the fraction has to be limited.
    if (event->buttons() & Qt::LeftButton)
        Q_EMIT movedToPosition(std::clamp(event->position().x() / width(), 0.0, 1.0));
}

#include "moc_QMScrubberView.cpp"
