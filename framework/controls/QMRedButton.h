#pragma once

#include <QCoreApplication>
#include <QPushButton>

/// The read-out of a channel's peak, which turns red once the sound was clipped. A click is to reset it.
class QMRedButton : public QPushButton {
    Q_DECLARE_TR_FUNCTIONS(QMRedButton)
public:
    using QPushButton::QPushButton;

    void setRed(bool red);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    bool _red = false;
};
