#pragma once

#include <QTimer>
#include <QToolButton>

/// A button with a menu of its other actions. The menu opens when the button is held for half a second, by
/// its arrow, and with the Down key.
class QMPopUpButton : public QToolButton {
public:
    explicit QMPopUpButton(QWidget *parent = nullptr);

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void openMenu();

    QPoint _pressed;
    QTimer _hold{this};
};
