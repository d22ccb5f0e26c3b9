#pragma once

#include <QToolButton>

class QMPlaybackController;

/// Where it plays, in large digits. A click shows what is left instead.
class PositionReadOut : public QToolButton {
    Q_OBJECT
public:
    explicit PositionReadOut(QMPlaybackController &playback);
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent *event) override;
};
