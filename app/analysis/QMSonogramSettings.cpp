#include "app/analysis/QMSonogramSettings.h"

#include "app/analysis/QMEditPalettesController.h"

#include <QMenu>

void QMSonogramSettings::rebuildMenu(QMenu &menu) {
    QMSettingsController::rebuildMenu(menu);
    for (QAction *action : menu.actions())
        if (action->text() == QMSettingsController::tr("Save Preset..."))
            delete action;
}

QMEditPresetsController *QMSonogramSettings::makeEditor() const { return new QMEditPalettesController; }
