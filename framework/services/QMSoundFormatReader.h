#pragma once

#include "platform/base/Result.h"

#include <QVariantMap>
#include <memory>
#include <vector>

class QMProcessing;
class QMTrack;

/// Reads sound files of one format. One reader reads one file.
class QMSoundFormatReader {
public:
    virtual ~QMSoundFormatReader() = default;

    /// The tracks in a file, and what it says about them. A worker's.
    virtual platform::Result<std::vector<std::shared_ptr<QMTrack>>>
    readSoundFromFile(const QString &path, QVariantMap &metadata, QMProcessing &task) = 0;
};
