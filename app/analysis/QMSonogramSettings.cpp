#include "app/analysis/QMSonogramSettings.h"

#include "app/analysis/QMEditPalettesController.h"

#include <QMenu>

void QMSonogramSettings::rebuildMenu(QMenu &menu) {
    QMSettingsController::rebuildMenu(menu);
    delete menu.findChild<QAction *>(SaveEntry);
}

QMEditPresetsController *QMSonogramSettings::makeEditor() const { return new QMEditPalettesController; }
