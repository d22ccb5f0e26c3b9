#pragma once

#include "framework/controls/ColorButton.h"

/// A colour of the waveforms, which may let through what lies below it. It is shown on their background, so
/// that a weak contrast is seen there and then.
class LayerColorButton : public ColorButton {
public:
    explicit LayerColorButton(QWidget *parent = nullptr);
    void setGround(const QColor &ground);
    void showValue(const QVariant &value) override;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    void choose();

    QVariant _value; ///< exactly, which a preset is recognised by
    QColor _ground;
};
