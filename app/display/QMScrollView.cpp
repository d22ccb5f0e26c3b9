#include "app/display/QMScrollView.h"

#include "app/display/QMScrollableController.h"

#include <QScrollBar>
#include <QWheelEvent>

QMScrollView::QMScrollView(QWidget *parent) : QScrollArea(parent) {
    setFrameShape(QFrame::NoFrame); // a frame would shift the tracks against the ruler
    setWidgetResizable(true);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setFocusPolicy(Qt::NoFocus);
}

void QMScrollView::resizeEvent(QResizeEvent *event) {
    QScrollArea::resizeEvent(event);
    Q_EMIT resized();
}

void QMScrollView::wheelEvent(QWheelEvent *event) {
    const bool canScroll = verticalScrollBar()->maximum() > 0;
    if (!canScroll || QMScrollableController::meaningOf(*event) != QMScrollableController::Wheel::Across)
        return event->ignore();
    QScrollArea::wheelEvent(event);
    event->accept(); // also at the end of the tracks, where the wheel would otherwise scroll the time
}

#include "moc_QMScrollView.cpp"
