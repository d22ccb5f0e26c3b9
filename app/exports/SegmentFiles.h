#pragma once

#include "app/exports/Segments.h"

class QMProcessing;

/// Writes a file for each segment into a new folder, side by side on all cores. The folder is there once all
/// of them are; what had its name is in the Trash then. Whatever fails or is cancelled leaves nothing behind.
/// The function is asked once, for the loudest file.
platform::Result<> writeSegments(const SoundContents &document, const std::vector<Segment> &segments,
                                 const QString &folder, const SaveChoice &choice, bool numbered,
                                 QMProcessing &task, const MayCutOff &mayCutOff = {});
