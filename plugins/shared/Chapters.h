#pragma once

#include "framework/model/QMMarkerList.h"

#include <vector>

// Markers as other programs know them: chapters in the comments of a file, "CHAPTER001=00:01:30.500" and
// "CHAPTER001NAME=Verse". Two comments more tell the exact frame and the colour.

/// The first is what stands before the "=", the second what stands behind it.
using ChapterComments = std::vector<std::pair<QString, QString>>;

bool isChapter(const QString &name);

QMMarkerList::Markers markersFromChapters(const ChapterComments &comments, double rate);
ChapterComments chaptersFromMarkers(const QMMarkerList::Markers &markers, double rate);
