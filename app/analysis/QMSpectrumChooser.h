#pragma once

#include "app/analysis/Spectrum.h"
#include "framework/dialogs/QMSettingsDialog.h"

/// Asks for the settings of a spectrum. Its choices depend on the rate and the length of the sound.
class QMSpectrumChooser : public QMSettingsDialog {
public:
    QMSpectrumChooser(double rate, int64_t length);

    static SpectrumChoice choiceIn(const QVariantMap &settings);
};
