#include "framework/controls/QMNotificationView.h"

#include "framework/controls/ShadedText.h"

#include <QEvent>
#include <QPainter>

QMNotificationView::QMNotificationView(QWidget *owner, int inset, const QString &message) :
    QWidget(owner), _inset(inset) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setMessage(message);
    owner->installEventFilter(this);
    place();
    hide();
}

void QMNotificationView::setMessage(const QString &message) {
    _message = message;
    setAccessibleName(message);
    update();
}

void QMNotificationView::setFontSize(int pixels) {
    _size = pixels;
    update();
}

void QMNotificationView::place() {
    setGeometry(parentWidget()->rect().adjusted(_inset, _inset, -_inset, -_inset));
}

bool QMNotificationView::eventFilter(QObject *, QEvent *event) {
    if (event->type() == QEvent::Resize)
        place();
    return false;
}

void QMNotificationView::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    drawShadedText(painter, rect(), _message, _size);
}
