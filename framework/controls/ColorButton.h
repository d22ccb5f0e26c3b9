#pragma once

#include "platform/desktop/Control.h"

#include <QColor>
#include <QPushButton>

/// Shows a colour, and lets the user choose another one, which acts while he is choosing. Forms give it the
/// key of a colour in the settings.
class ColorButton : public QPushButton, public platform::ValueWidget {
    Q_OBJECT
public:
    explicit ColorButton(QWidget *parent = nullptr);

    const QColor &color() const { return _color; }
    /// What lies below a colour that may let it through. It is shown there, so that a weak contrast is seen
    /// at once. Without a ground colours are solid.
    void setGround(const QColor &ground);
    void showValue(const QVariant &value) override;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    void choose();
    void enterValue(const QVariant &value);

    QVariant _value; ///< exactly, which a preset is recognised by
    QColor _color;
    QColor _ground;
};
