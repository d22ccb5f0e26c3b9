#pragma once

#include <QToolButton>

class QMPlaybackController;

/// Shows the play position in large digits. A click switches to the remaining time.
class PositionReadOut : public QToolButton {
    Q_OBJECT
public:
    explicit PositionReadOut(QMPlaybackController &playback);
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent *event) override;
};
