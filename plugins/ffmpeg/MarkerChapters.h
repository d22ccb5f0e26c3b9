#pragma once

#include "framework/model/QMMarkerList.h"
#include "plugins/ffmpeg/Media.h"

#include <QByteArray>

// Converts markers to chapters, which have no colours, and of which only one can begin at each frame.

/// Returns markers that players can use as chapters: sorted, with the first one at 0, whose name may be
/// empty.
QMMarkerList::Markers asChapters(const QMMarkerList::Markers &markers);

/// Returns the file of chapters for ffmpeg, for a sound of that many frames, or an empty array if there are
/// none.
QByteArray chapterFile(const QMMarkerList::Markers &markers, double rate, int64_t frames);

/// Returns all markers as a text, to be stored beside the chapters, or an empty text if the chapters contain
/// everything.
QString exactMarkers(const QMMarkerList::Markers &markers, double rate);

/// Returns the markers from the exact text, or from the chapters if another program has changed them since.
QMMarkerList::Markers markersFromChapters(const std::vector<Media::Chapter> &chapters, double rate,
                                          const QString &exact);
