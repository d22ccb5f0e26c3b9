#pragma once

#include "framework/dialogs/QMSettingsDialog.h"

#include <vector>

/// The dialog in which the user chooses what the samples of a WAV or AIFF file are.
class QMAIFFFormatController : public QMSettingsDialog {
public:
    /// Offers linear PCM and these codecs.
    QMAIFFFormatController(const QString &settingsName, const std::vector<uint32_t> &codecs);

    void done(int answer) override;
};
