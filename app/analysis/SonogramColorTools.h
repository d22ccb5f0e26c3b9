#pragma once

#include "app/display/ArrangedToolBar.h"
#include "framework/dialogs/QMSettingsController.h"

#include <QCoreApplication>
#include <QPointer>

class SonogramParameters;

/// The controls for a sonogram's colours, for its toolbar, which must not outlive them.
class SonogramColorTools : private QMSettingsOwner {
    Q_DECLARE_TR_FUNCTIONS(SonogramColorTools)
public:
    explicit SonogramColorTools(SonogramParameters &parameters) : _parameters(parameters) {}

    ArrangedToolBar::Item colorScale(); ///< sets which levels have colours: "QMIntensitySettings"
    ArrangedToolBar::Item palettes();   ///< "QMColorPalette"

private:
    QString settingsName() const override { return "QMSonogramColorsNew"; }
    QVariantMap settings() const override;
    QVariantMap defaultSettings() const override;
    void doSetSettings(const QVariantMap &settings) override;

    QWidget *makeColorScale();
    QWidget *makePaletteMenu();

    SonogramParameters &_parameters;
    QPointer<QMSettingsController> _presets;
};
