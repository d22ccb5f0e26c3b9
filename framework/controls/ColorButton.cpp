/*
 * Paints the colour as a patch, and opens a dialog whose changes go through enterValue, which
 * shows each value and passes it to the enter function, if there is one. showValue alone changes
 * only the display.
 */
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

void ColorButton::setGround(const QColor &ground) {
    _ground = ground;
    update();
}

void ColorButton::showValue(const QVariant &value) {
    _value = value;
    _color = colorFromMap(value);
    setAccessibleDescription(_color.name());
    update();
}

void ColorButton::enterValue(const QVariant &value) {
    showValue(value);
    if (enter)
        enter(value);
}

void ColorButton::choose() {
    auto *dialog = new QColorDialog(window());
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    // Without this option, the dialog would drop the opacity.
    dialog->setOption(QColorDialog::ShowAlphaChannel, _ground.isValid());
    dialog->setCurrentColor(_color);
    // This comes after setCurrentColor, so that merely opening the dialog doesn't enter a value.
    connect(dialog, &QColorDialog::currentColorChanged, this,
            [this](const QColor &color) { enterValue(colorToMap(color)); });
    // Holds the value from before the dialog, so cancelling enters exactly that again and not a
    // map rebuilt from the colour.
    connect(dialog, &QDialog::rejected, this, [this, before = _value] { enterValue(before); });
    dialog->open();
}

void ColorButton::paintEvent(QPaintEvent *event) {
    QPushButton::paintEvent(event);
    QPainter painter(this);
    const QRect patch = rect().adjusted(8, 7, -8, -7);
    painter.setOpacity(isEnabled() ? 1 : 0.4);
    if (_ground.isValid())
        painter.fillRect(patch, _ground);
    painter.fillRect(patch, _color);
    painter.setPen(QPen(QColor(128, 128, 128, 160)));
    // The outline reaches one pixel beyond its rectangle at the right and bottom, so the rectangle
    // is made smaller to keep it on the patch.
    painter.drawRect(patch.adjusted(0, 0, -1, -1));
}

#include "moc_ColorButton.cpp"
