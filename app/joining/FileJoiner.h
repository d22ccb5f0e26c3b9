#pragma once

#include "framework/model/QMMarkerList.h"
#include "framework/model/QMSoundData.h"
#include "platform/base/Result.h"

#include <QStringList>
#include <optional>

class QMProcessing;

/// What the user wants a joined sound to be like. The rest it has from the first file.
struct JoinedQuality {
    std::optional<double> rate = {};
    std::optional<int> bits = {}, channels = {};

    /// As the user has chosen it in the window for joining files.
    static JoinedQuality chosen();
};

struct JoinedFiles {
    QMSoundData data;                   ///< at least as fine as the bits
    int bits = 16;                      ///< with which it is to be saved
    QMMarkerList::Markers markers = {}; ///< those of the files, and one where each begins that has none there
    QStringList leftOut = {};           ///< a line for each file that can't be read
};

/// One file behind the other, with nothing between them. Samples of files that have the rate and the channels
/// are not even copied. On a worker. Fails when there is no room for the rest.
platform::Result<JoinedFiles> joinFiles(const QStringList &paths, const JoinedQuality &wanted,
                                        QMProcessing &task);
