#include "app/analysis/QMEditPalettesController.h"

#include "app/analysis/QMColorPaletteView.h"

#include <QVBoxLayout>

QMEditPalettesController::QMEditPalettesController() :
    QMEditPresetsController("SonoPalettesPresets"), _strip(new QMColorPaletteView) {
    static_cast<QVBoxLayout *>(form()->layout())->insertWidget(1, _strip); // below the list
    connect(this, &QMEditPresetsController::selectionChanged, this, &QMEditPalettesController::showPalette);
    connect(_strip, &QMColorPaletteView::edited, this, &QMEditPalettesController::takePalette);
}

void QMEditPalettesController::showPalette() {
    const QVariantMap preset = selectedPreset();
    if (preset.isEmpty())
        return _strip->setColorPalette({});
    _strip->setColorPalette(QMColorPalette(preset["value"].toMap()["palette"].toMap()));
}

void QMEditPalettesController::takePalette() {
    setSelectedValue({{"palette", _strip->colorPalette()->dictionary()}});
}
