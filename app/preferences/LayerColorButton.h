#pragma once

#include "framework/controls/ColorButton.h"

/// A colour of the waveforms, which may let through what lies below it. It is shown on their background, so
/// that a weak contrast is seen there and then.
class LayerColorButton : public ColorButton {
public:
    explicit LayerColorButton(QWidget *parent = nullptr);
    void setGround(const QColor &ground);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    void choose();

    QColor _ground;
};
