#pragma once

#include "framework/dialogs/QMSettingsDialog.h"

/// Asks for the sample rate and the depth of a sound. Its settings are:
///
///     rate        in frames per second
///     depth       in bits
///     resample    keeps the samples, so that the sound plays faster or slower at the new rate; the name
///                 suggests the opposite, but stored settings have it
///     quantize    rounds the samples to the depth
///     dither      adds slight noise, which avoids distortion by rounding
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
