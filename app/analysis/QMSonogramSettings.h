#pragma once

#include "framework/dialogs/QMSettingsController.h"

/// The menu of palettes. New ones are made in their editor, not from what is shown.
class QMSonogramSettings : public QMSettingsController {
public:
    using QMSettingsController::QMSettingsController;

protected:
    void rebuildMenu(QMenu &menu) override;
    QMEditPresetsController *makeEditor() const override;
};
