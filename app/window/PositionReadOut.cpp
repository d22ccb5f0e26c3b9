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
    const auto show = [this, &playback] { setText(playback.positionText()); };
    connect(&playback, &QMPlaybackController::positionTextChanged, this, show);
    connect(this, &QToolButton::clicked, &playback, &QMPlaybackController::toggleRemainDisplay);
    show();
}

/// The width depends on the number of digits, but not on which digits are shown.
QSize PositionReadOut::sizeHint() const {
    return {int(drawEvenly(nullptr, font(), {}, text() + "00")), QToolButton::sizeHint().height()};
}

void PositionReadOut::paintEvent(QPaintEvent *) {
    QStylePainter painter(this);
    QStyleOptionToolButton option;
    initStyleOption(&option);
    option.text.clear();
    painter.drawComplexControl(QStyle::CC_ToolButton, option);
    painter.setPen(palette().color(QPalette::ButtonText));
    drawEvenly(painter, rect(), Qt::AlignHCenter, text());
}

#include "moc_PositionReadOut.cpp"
