#include "app/window/PositionReadOut.h"

#include "app/display/Looks.h"
#include "app/document/QMPlaybackController.h"

#include <QStyleOptionToolButton>
#include <QStylePainter>

PositionReadOut::PositionReadOut(QMPlaybackController &playback) {
    setToolTip(tr("Shows the current position of the playback head"));
    setAccessibleName(tr("Playback Position"));
    setAutoRaise(true);
    QFont large = font();
    large.setPointSizeF(large.pointSizeF() * 1.5);
    setFont(large);
    setText("0"); // for the height
    const auto show = [this, &playback] {
        _position = playback.positionText();
        updateGeometry();
        update();
    };
    connect(&playback, &QMPlaybackController::positionTextChanged, this, show);
    connect(this, &QToolButton::clicked, &playback, &QMPlaybackController::toggleRemainDisplay);
    show();
}

/// The width depends on the number of digits, but not on which digits are shown.
QSize PositionReadOut::sizeHint() const {
    return {int(drawEvenly(nullptr, font(), {}, _position + "00")), QToolButton::sizeHint().height()};
}

/// Tells screen readers the position only now, because they would read out each step during playback.
void PositionReadOut::focusInEvent(QFocusEvent *event) {
    setAccessibleDescription(_position);
    QToolButton::focusInEvent(event);
}

void PositionReadOut::paintEvent(QPaintEvent *) {
    QStylePainter painter(this);
    QStyleOptionToolButton option;
    initStyleOption(&option);
    option.text.clear();
    painter.drawComplexControl(QStyle::CC_ToolButton, option);
    painter.setPen(palette().color(QPalette::ButtonText));
    drawEvenly(painter, rect(), Qt::AlignHCenter, _position);
}

#include "moc_PositionReadOut.cpp"
