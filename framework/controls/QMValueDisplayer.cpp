#include "framework/controls/QMValueDisplayer.h"

#include <QPainter>
#include <QVariantAnimation>
#include <algorithm>

QMValueDisplayer::QMValueDisplayer(QWidget *window, Qt::Alignment alignment) :
    QWidget(window), _alignment(alignment) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
    QFont bold = font();
    bold.setBold(true);
    setFont(bold);
}

void QMValueDisplayer::setValue(const QString &text) {
    _text = text;
    place();
    update();
}

void QMValueDisplayer::setLocation(const QPoint &location) {
    _location = location;
    place();
}

QSize QMValueDisplayer::sizeHint() const {
    return fontMetrics().size(Qt::TextSingleLine, _text) + QSize(12, 4);
}

void QMValueDisplayer::place() {
    const QSize size = sizeHint();
    QRect place(_location - QPoint(0, size.height() / 2), size);
    if (_alignment & Qt::AlignHCenter)
        place.translate(-size.width() / 2, 0);
    else if (_alignment & Qt::AlignRight)
        place.translate(-size.width(), 0);
    const QSize room = parentWidget()->size() - size;
    place.moveTo(std::clamp(place.x(), 0, std::max(0, room.width())),
                 std::clamp(place.y(), 0, std::max(0, room.height())));
    setGeometry(place);
    show();
    raise();
}

void QMValueDisplayer::release() {
    auto *fading = new QVariantAnimation(this);
    fading->setStartValue(0.9);
    fading->setEndValue(0.0);
    fading->setDuration(90);
    connect(fading, &QVariantAnimation::valueChanged, this, [this](const QVariant &opacity) {
        _opacity = opacity.toDouble();
        update();
    });
    connect(fading, &QVariantAnimation::finished, this, &QObject::deleteLater);
    fading->start();
}

void QMValueDisplayer::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(_opacity);
    painter.setPen(Qt::NoPen);
    painter.setBrush(palette().toolTipBase());
    painter.drawRoundedRect(rect(), 4, 4);
    painter.setPen(palette().color(QPalette::ToolTipText));
    painter.drawText(rect(), Qt::AlignCenter | Qt::TextSingleLine, _text);
}
