#pragma once

#include "framework/dialogs/QMSettingsDialog.h"

/// Asks for the sample rate and the depth of a sound. Its settings are:
///
///     rate        frames a second
///     depth       bits
///     resample    keep the samples and only play them at the new rate, faster or slower; files keep this
///                 name, which sounds like the opposite
///     quantize    round the samples to the depth
///     dither      with noise in place of distortion
class QMSoundQualityController : public QMSettingsDialog {
public:
    QMSoundQualityController();
    static QVariantMap defaults();

    /// Shows the number of channels, which can't be changed here. Without this call, the dialog doesn't
    /// mention channels.
    void setChannels(int channels);
    /// Hides the options for rounding. Batches need none, since their files are rounded when they are
    /// written.
    void hideRounding();

protected:
    bool validateDialog() override;
};
