#pragma once

#include "framework/model/QMSoundData.h"
#include "platform/base/Result.h"

#include <QVariantMap>

class QMProcessing;

/// What a sonogram's file holds: one channel of floats, and how it was shown.
struct SonogramFile {
    static constexpr auto Suffix = "velsono";
    /// Files have room for fewer frames.
    static constexpr int64_t TooLong = 1 << 30;

    QMSoundData data;
    QVariantMap shown = {}; ///< "colors", "frame", "zoom", "offset" and the parameters
};

/// Writes the mean of all channels, a part at a time.
platform::Result<> writeSonogram(const SonogramFile &sonogram, const QString &path, QMProcessing &task);
/// Fails for whatever is no such file.
platform::Result<SonogramFile> readSonogram(const QString &path, QMProcessing &task);
