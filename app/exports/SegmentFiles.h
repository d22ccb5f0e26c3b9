#pragma once

#include "app/exports/Segments.h"

class QMProcessing;

/// Writes a file for each segment, on all cores, into a new folder. The folder appears when all files are
/// complete; an old one with the same name is then moved to the Trash. After an error or a cancel, nothing is
/// left behind. `mayCutOff` is called once, for the loudest file.
platform::Result<> writeSegments(const SoundContents &document, const std::vector<Segment> &segments,
                                 const QString &folder, const SaveChoice &choice, bool numbered,
                                 QMProcessing &task, const MayCutOff &mayCutOff = {});
