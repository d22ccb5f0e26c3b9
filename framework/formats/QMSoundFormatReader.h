#pragma once

#include "platform/base/Result.h"

#include <QVariantMap>
#include <memory>
#include <vector>

class QMProcessing;
class QMTrack;

/// Reads sound files of one format. Use a new reader for each file.
class QMSoundFormatReader {
public:
    using Tracks = std::vector<std::shared_ptr<QMTrack>>;

    virtual ~QMSoundFormatReader() = default;

    /// Returns the tracks of a file, and adds its tags to the metadata, with the markers as an archived value
    /// under key::Markers. Called on a worker thread. For a damaged file, returns an error or the part that
    /// can still be read.
    virtual platform::Result<Tracks> readSoundFromFile(const QString &path, QVariantMap &metadata,
                                                       QMProcessing &task) = 0;

    /// Returns whether the file was damaged. Missing parts of its sound are silent, or cut off at the end.
    bool missesParts() const { return _missesParts; }

protected:
    void notePartsMissing() { _missesParts = true; }

private:
    bool _missesParts = false;
};
