#pragma once

#include "framework/model/QMMarkerList.h"

#include <vector>

// Markers in the form that other programs understand: chapters in the comments of a file,
// "CHAPTER001=00:01:30.500" and "CHAPTER001NAME=Verse". Two additional comments contain the exact frame and
// the colour.

/// Pairs of the texts before and behind the "=".
using ChapterComments = std::vector<std::pair<QString, QString>>;

bool isChapter(const QString &name);

QMMarkerList::Markers markersFromChapters(const ChapterComments &comments, double rate);
ChapterComments chaptersFromMarkers(const QMMarkerList::Markers &markers, double rate);
