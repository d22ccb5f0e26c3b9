#include "framework/controls/ColorButton.h"

#include "framework/base/SettingsColor.h"

#include <QColorDialog>
#include <QPainter>

ColorButton::ColorButton(QWidget *parent) : QPushButton(parent) {
    setAutoDefault(false);
    setMinimumWidth(70);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    connect(this, &QPushButton::clicked, this, &ColorButton::choose);
}

void ColorButton::showValue(const QVariant &value) {
    _color = colorFromMap(value);
    setAccessibleDescription(_color.name());
    update();
}

void ColorButton::enterColor(const QColor &color) {
    showValue(colorToMap(color));
    if (enter)
        enter(colorToMap(color));
}

void ColorButton::choose() {
    auto *dialog = new QColorDialog(_color, window());
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    connect(dialog, &QColorDialog::currentColorChanged, this, &ColorButton::enterColor);
    connect(dialog, &QDialog::rejected, this, [this, before = _color] { enterColor(before); });
    dialog->open();
}

void ColorButton::paintEvent(QPaintEvent *event) {
    QPushButton::paintEvent(event);
    QPainter painter(this);
    const QRect patch = rect().adjusted(8, 7, -8, -7);
    painter.setOpacity(isEnabled() ? 1 : 0.4);
    painter.fillRect(patch, _color);
    painter.setPen(QPen(QColor(128, 128, 128, 160)));
    painter.drawRect(patch.adjusted(0, 0, -1, -1));
}

#include "moc_ColorButton.cpp"
