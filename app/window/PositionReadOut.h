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
    void focusInEvent(QFocusEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QString _position; ///< not the button's text, of which screen readers would be told at each step
};
