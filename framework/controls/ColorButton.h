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
    void showValue(const QVariant &value) override;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    void choose();
    void enterColor(const QColor &color);

    QColor _color;
};
