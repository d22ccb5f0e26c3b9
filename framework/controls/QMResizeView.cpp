#include "framework/controls/QMResizeView.h"

#include "platform/system/UserDefaults.h"

#include <QMouseEvent>
#include <QPainter>
#include <algorithm>

static void rememberWidth(int width) {
    platform::UserDefaults::standard().setValue("QMEffectsViewSize", width);
}

QMResizeView::QMResizeView(QWidget *panel) : QWidget(panel) {
    setCursor(Qt::SplitHCursor);
    setFocusPolicy(Qt::TabFocus);
    setAccessibleName(tr("Width of the effects"));
}

void QMResizeView::setPanelWidth(int width) {
    QWidget *panel = parentWidget();
    const QRect place = panel->geometry();
    // The right edge keeps its place, and the handle stays within reach.
    const int right = place.x() + place.width();
    const int possible = std::clamp(width, MinimumPanel, std::max(MinimumPanel, right));
    panel->setGeometry(right - possible, place.y(), possible, place.height());
}

void QMResizeView::mousePressEvent(QMouseEvent *event) {
    _pressedAt = event->globalPosition().toPoint().x();
    _widthBefore = parentWidget()->width();
    _tooNarrow = false;
}

void QMResizeView::mouseMoveEvent(QMouseEvent *event) {
    const int width = _widthBefore + _pressedAt - event->globalPosition().toPoint().x();
    _tooNarrow = width < MinimumPanel;
    setPanelWidth(width);
}

void QMResizeView::mouseReleaseEvent(QMouseEvent *) {
    if (!_tooNarrow)
        return rememberWidth(parentWidget()->width());
    setPanelWidth(_widthBefore);
    Q_EMIT hidePanel();
}

void QMResizeView::keyPressEvent(QKeyEvent *event) {
    const int direction = event->key() == Qt::Key_Left ? 1 : event->key() == Qt::Key_Right ? -1 : 0;
    if (!direction)
        return QWidget::keyPressEvent(event);
    setPanelWidth(parentWidget()->width() + direction * 10);
    rememberWidth(parentWidget()->width());
}

void QMResizeView::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    const auto faint = [this](float opacity) {
        QColor colour = palette().color(QPalette::WindowText);
        colour.setAlphaF(opacity);
        return colour;
    };
    painter.fillRect(rect(), palette().window());
    painter.fillRect(0, 0, 1, height(), faint(0.25f));
    painter.fillRect(width() - 1, 0, 1, height(), faint(0.25f));
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(hasFocus() ? palette().color(QPalette::Highlight) : faint(0.5f));
    painter.drawEllipse(QRectF(rect()).center(), 2.5, 2.5);
}

#include "moc_QMResizeView.cpp"
