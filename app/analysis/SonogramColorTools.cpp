/*
 * Builds the toolbar items with which the user sets a sonogram's colours. The widgets are made
 * when a toolbar adds the item. Settings keys tie the sliders and their labels to the
 * SonogramParameters through a Binder, and each change there updates the legend. Palettes take
 * another way: QMSonogramSettings works with this class as its QMSettingsOwner, which passes the
 * colours on to the same parameters.
 */
#include "app/analysis/SonogramColorTools.h"

#include "app/analysis/PaletteLegend.h"
#include "app/analysis/QMColorPalette.h"
#include "app/analysis/QMSonogramSettings.h"
#include "app/analysis/SonogramParameters.h"
#include "platform/desktop/Binder.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QSlider>

ArrangedToolBar::Item SonogramColorTools::colorScale() {
    return {.identifier = "QMIntensitySettings",
            .title = tr("Color Scale"),
            .add = [this](ArrangedToolBar &bar) { bar.addWidget(makeColorScale()); }};
}

ArrangedToolBar::Item SonogramColorTools::palettes() {
    return {.identifier = "QMColorPalette",
            .title = tr("Color Palette"),
            .add = [this](ArrangedToolBar &bar) { bar.addWidget(makePaletteMenu()); }};
}

/// Adds a slider for a parameter in steps of some decibels, with its value beside it.
static void addSlider(QHBoxLayout &row, const QString &title, const QString &toolTip, const QString &key,
                      std::pair<int, int> range) {
    auto *slider = new QSlider(Qt::Horizontal);
    slider->setRange(range.first, range.second);
    // Otherwise a click beside the handle would move it by Qt's default of 10 steps.
    slider->setPageStep(1);
    slider->setFixedWidth(90);
    slider->setToolTip(toolTip);
    slider->setAccessibleName(title);
    slider->setFocusPolicy(Qt::TabFocus);
    slider->setProperty("settingsKey", key);
    auto *value = new QLabel;
    // Wide enough for a sign and three digits, so the row doesn't move while the value changes.
    value->setFixedWidth(value->fontMetrics().horizontalAdvance("-000 dB"));
    // "rangeSteps" becomes "rangeText", and "gain" becomes "gainText".
    value->setProperty("settingsKey", QString(key).remove("Steps") + "Text");
    row.addWidget(new QLabel(title));
    row.addWidget(slider);
    row.addWidget(value);
}

QWidget *SonogramColorTools::makeColorScale() {
    auto *scale = new QWidget;
    scale->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
    auto *row = new QHBoxLayout(scale);
    row->setContentsMargins(8, 0, 8, 0);
    addSlider(*row, tr("Gain"), tr("Shows quieter sounds more strongly"), "gain", {-20, 60});
    addSlider(*row, tr("Range"), tr("Shows more or fewer quiet sounds"), "rangeSteps", {4, 28});
    auto *legend = new PaletteLegend;
    const auto show = [this, legend] { legend->setLook(_parameters.look()); };
    // The legend is the context, so the connection ends with it.
    QObject::connect(&_parameters, &platform::Settings::changed, legend, show);
    // The signal tells only of changes, so the first look is set here.
    show();
    row->addWidget(legend);
    new platform::Binder(scale, &_parameters);
    return scale;
}

QWidget *SonogramColorTools::makePaletteMenu() {
    auto *button = new QPushButton;
    button->setFocusPolicy(Qt::TabFocus);
    button->setToolTip(tr("Set the color palette for the sonogram"));
    auto *presets = new QMSonogramSettings(this, button);
    presets->readSettings();
    _presets = presets;
    return button;
}

QVariantMap SonogramColorTools::settings() const { return _parameters.colors(); }

QVariantMap SonogramColorTools::defaultSettings() const {
    return {{"palette", QMColorPalette().dictionary()}};
}

/// Takes over the user's choice, with which the next sonogram begins, too.
void SonogramColorTools::doSetSettings(const QVariantMap &settings) {
    _parameters.setColors(settings);
    // The pointer is empty before the menu is made and after its presets are deleted. The colours
    // then still change, but they aren't saved here.
    if (_presets)
        _presets->saveSettings();
}
