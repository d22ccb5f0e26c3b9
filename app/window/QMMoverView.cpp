/*
 * Turns vertical drags and the Up and Down keys into wishes for a new height of the view it was
 * given. The view isn't resized here: askFor limits the wish and emits resizeTo, and the receiver
 * has to apply it.
 */
#include "app/window/QMMoverView.h"

#include "app/display/Looks.h"

#include <QMouseEvent>
#include <QPainter>
#include <algorithm>

QMMoverView::QMMoverView(QWidget *view, QWidget *parent) : QWidget(parent), _view(view) {
    setCursor(Qt::SplitVCursor);
    setFocusPolicy(Qt::TabFocus);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    setAccessibleName(tr("Height of the overview"));
}

void QMMoverView::askFor(int height) {
    // A wish for 230 becomes 200 and one for 50 becomes 70. Once the view has the limited height,
    // dragging further emits nothing.
    const int possible = std::clamp(height, Lowest, Highest);
    if (possible != _view->height())
        Q_EMIT resizeTo(possible);
}

void QMMoverView::mousePressEvent(QMouseEvent *event) {
    // On the screen, because the handle moves along with the edge and its own coordinates would
    // shift under the pointer.
    _pressedAt = event->globalPosition().toPoint().y();
    _heightBefore = _view->height();
}

void QMMoverView::mouseMoveEvent(QMouseEvent *event) {
    if (event->buttons() & Qt::LeftButton)
        askFor(_heightBefore + event->globalPosition().toPoint().y() - _pressedAt);
}

void QMMoverView::keyPressEvent(QKeyEvent *event) {
    const int direction = event->key() == Qt::Key_Down ? 1 : event->key() == Qt::Key_Up ? -1 : 0;
    if (direction)
        askFor(_view->height() + direction * 10);
    else
        QWidget::keyPressEvent(event);
}

void QMMoverView::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(hasFocus() ? palette().color(QPalette::Highlight) : faintText(*this, 0.35f));
    const QPointF middle = QRectF(rect()).center();
    painter.drawRoundedRect(QRectF(middle.x() - 16, middle.y() - 1.5, 32, 3), 1.5, 1.5);
}

#include "moc_QMMoverView.cpp"
