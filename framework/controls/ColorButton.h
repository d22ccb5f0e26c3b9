#pragma once

#include "platform/desktop/Control.h"

#include <QColor>
#include <QPushButton>

/// A button that shows a colour and lets the user choose another one, which is applied while the user is
/// still choosing. In forms, its settings key names a colour.
class ColorButton : public QPushButton, public platform::ValueWidget {
    Q_OBJECT
public:
    explicit ColorButton(QWidget *parent = nullptr);

    const QColor &color() const { return _color; }
    /// Sets the background on which a translucent colour will appear. The button shows the colour on it, so
    /// that a weak contrast is seen at once. Without a background, only opaque colours can be chosen.
    void setGround(const QColor &ground);
    void showValue(const QVariant &value) override;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    void choose();
    void enterValue(const QVariant &value);

    QVariant _value; ///< unchanged, because presets are recognised by their exact values
    QColor _color;
    QColor _ground;
};
