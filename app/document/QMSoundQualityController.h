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

    /// Shown, but not to be changed. Without it there is nothing to see of channels.
    void setChannels(int channels);
    /// For batches, whose files are rounded when they are written.
    void hideRounding();

protected:
    bool validateDialog() override;
};
