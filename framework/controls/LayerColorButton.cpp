#include "framework/controls/LayerColorButton.h"

#include "framework/base/SettingsColor.h"
#include "platform/desktop/Forms.h"

#include <QColorDialog>
#include <QCoreApplication>
#include <QPainter>

static void addFormClass() { platform::addFormClass<LayerColorButton>("LayerColorButton"); }
Q_COREAPP_STARTUP_FUNCTION(addFormClass)

LayerColorButton::LayerColorButton(QWidget *parent) : ColorButton(parent) {
    disconnect(this, &QPushButton::clicked, this, nullptr);
    connect(this, &QPushButton::clicked, this, &LayerColorButton::choose);
}

/// With opacity, which the dialog must know before it has the colour.
void LayerColorButton::choose() {
    auto *dialog = new QColorDialog(window());
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setOption(QColorDialog::ShowAlphaChannel);
    dialog->setCurrentColor(color());
    connect(dialog, &QColorDialog::currentColorChanged, this,
            [this](const QColor &color) { enter(colorToMap(color)); });
    connect(dialog, &QDialog::rejected, this, [this, before = _value] { enter(before); });
    dialog->open();
}

void LayerColorButton::showValue(const QVariant &value) {
    _value = value;
    ColorButton::showValue(value);
}

void LayerColorButton::setGround(const QColor &ground) {
    _ground = ground;
    update();
}

void LayerColorButton::paintEvent(QPaintEvent *event) {
    ColorButton::paintEvent(event);
    QPainter painter(this);
    const QRect patch = rect().adjusted(9, 8, -9, -8);
    painter.fillRect(patch, _ground);
    painter.fillRect(patch, color());
}
