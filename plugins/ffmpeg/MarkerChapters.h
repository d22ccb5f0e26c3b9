#pragma once

#include "framework/model/QMMarkerList.h"
#include "plugins/ffmpeg/Media.h"

#include <QByteArray>

// Markers as chapters, which have no colours, and of which there can be only one for a frame.

/// As players have them: in their order, the first at 0, and with a name that may be empty there.
QMMarkerList::Markers asChapters(const QMMarkerList::Markers &markers);

/// The file of chapters that ffmpeg reads, for a sound of so many frames. Empty: there are none.
QByteArray chapterFile(const QMMarkerList::Markers &markers, double rate, int64_t frames);

/// All of the markers, as a text to be kept beside the chapters. Empty: the chapters are enough.
QString exactMarkers(const QMMarkerList::Markers &markers, double rate);

/// Takes the exact text, unless another program has changed the chapters since.
QMMarkerList::Markers markersFromChapters(const std::vector<Media::Chapter> &chapters, double rate,
                                          const QString &exact);
