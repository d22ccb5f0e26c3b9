#pragma once

#include "framework/model/QMMarkerList.h"

#include <QVariantList>

// The markers of a WAV or AIFF file from which a FLAC file was made. They lie in the chunks that came with it
// (ArchivedHeader.h), and have notes that only such files know.

/// None: the blocks hold no such file, or one without markers.
QMMarkerList::Markers archivedMarkers(const QVariantList &applications);

/// Puts others in their place, as far as the blocks hold such a file.
QVariantList withArchivedMarkers(const QVariantList &applications, const QMMarkerList::Markers &markers);
