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
    using Tracks = std::vector<std::shared_ptr<QMTrack>>;

    virtual ~QMSoundFormatReader() = default;

    /// The tracks in a file, and what it says about them: its markers under "QMMarkerList", as an archived
    /// value. A worker's. A file that is damaged gives an error, or what can still be read of it.
    virtual platform::Result<Tracks> readSoundFromFile(const QString &path, QVariantMap &metadata,
                                                       QMProcessing &task) = 0;

    /// Whether the file that was read is damaged. What is missing of its sound is silent, or missing at its
    /// end.
    bool missesParts() const { return _missesParts; }

protected:
    void notePartsMissing() { _missesParts = true; }

private:
    bool _missesParts = false;
};
