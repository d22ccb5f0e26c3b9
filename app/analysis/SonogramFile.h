#pragma once

#include "framework/model/QMSoundData.h"
#include "platform/base/Result.h"

#include <QVariantMap>

class QMProcessing;

/// The content of a sonogram's file: one channel of floats, and the settings of the view.
struct SonogramFile {
    static constexpr auto Suffix = "velsono";
    /// Files have room for fewer frames than this.
    static constexpr int64_t TooLong = 1 << 30;

    QMSoundData data;
    QVariantMap shown = {}; ///< "colors", "frame", "zoom", "offset", and the parameters
};

/// Writes a file with the mean of all channels. Reads the sound in parts.
platform::Result<> writeSonogram(const SonogramFile &sonogram, const QString &path, QMProcessing &task);
/// Returns an error if the file isn't a sonogram.
platform::Result<SonogramFile> readSonogram(const QString &path, QMProcessing &task);
