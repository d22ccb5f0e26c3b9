#pragma once

#include <QCoreApplication>
#include <QPushButton>

/// Shows the peak of a channel as a number, and turns red when the sound was clipped. Owners reset it at a
/// click.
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
