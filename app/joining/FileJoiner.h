#pragma once

#include "framework/model/QMMarkerList.h"
#include "framework/model/QMSoundData.h"
#include "platform/base/Result.h"

#include <QStringList>
#include <optional>

class QMProcessing;

/// The quality of a joined sound. Values that the user hasn't chosen are those of the first file.
struct JoinedQuality {
    std::optional<double> rate = {};
    std::optional<int> bits = {}, channels = {};

    /// Returns the user's choice in the window for joining files.
    static JoinedQuality chosen();
};

struct JoinedFiles {
    QMSoundData data; ///< has at least this many bits
    int bits = 16;    ///< for saving the sound
    /// The files' own markers, and one at the beginning of each file that has none there.
    QMMarkerList::Markers markers = {};
    QStringList leftOut = {}; ///< a line for each file that couldn't be read
};

/// Joins files without gaps between them. Samples with the right rate and channels are reused without copying
/// them. Call it on a worker. Returns an error if there isn't enough space for the other samples.
platform::Result<JoinedFiles> joinFiles(const QStringList &paths, const JoinedQuality &wanted,
                                        QMProcessing &task);
