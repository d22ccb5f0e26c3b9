#pragma once

#include "framework/dialogs/QMSettingsController.h"

/// The menu of palettes. New palettes are created in the palette editor, not from the current settings.
class QMSonogramSettings : public QMSettingsController {
public:
    using QMSettingsController::QMSettingsController;

protected:
    void rebuildMenu(QMenu &menu) override;
    QMEditPresetsController *makeEditor() const override;
};
