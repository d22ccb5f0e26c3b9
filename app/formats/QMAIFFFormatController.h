#pragma once

#include "framework/dialogs/QMSettingsDialog.h"

#include <vector>

/// The dialog in which the user chooses the format of the samples in a WAV or AIFF file.
class QMAIFFFormatController : public QMSettingsDialog {
public:
    /// Creates a dialog that offers linear PCM and these codecs.
    QMAIFFFormatController(const QString &settingsName, const std::vector<uint32_t> &codecs);

    void done(int answer) override;
};
