#pragma once

#include "app/analysis/Spectrum.h"
#include "framework/dialogs/QMSettingsDialog.h"

/// Asks how a spectrum is made of a sound of that rate and length.
class QMSpectrumChooser : public QMSettingsDialog {
public:
    QMSpectrumChooser(double rate, int64_t length);

    static SpectrumChoice choiceIn(const QVariantMap &settings);
};
