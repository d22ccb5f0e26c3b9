#pragma once

#include "framework/dialogs/QMSettingsDialog.h"

/// The dialog in which the user chooses what the samples of a WAV or AIFF file are.
class QMAIFFFormatController : public QMSettingsDialog {
public:
    explicit QMAIFFFormatController(const QString &settingsName);

    void done(int answer) override;
};
