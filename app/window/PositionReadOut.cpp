#include "app/window/PositionReadOut.h"

#include "app/document/QMPlaybackController.h"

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

/// Grows with the number of digits, but not with the digits.
QSize PositionReadOut::sizeHint() const {
    QString widest = text();
    for (QChar &character : widest)
        character = character.isDigit() ? QChar('0') : character;
    return {fontMetrics().horizontalAdvance(widest + "00"), QToolButton::sizeHint().height()};
}

#include "moc_PositionReadOut.cpp"
