#pragma once

#include "framework/model/QMMarkerList.h"

#include <QVariantList>

// The markers, titles and the like of a WAV or AIFF file from which a FLAC file was made. They lie in the
// chunks that came with it (ArchivedHeader.h), and markers have notes that only such files know.

/// None: the blocks hold no such file, or one without markers.
QMMarkerList::Markers archivedMarkers(const QVariantList &applications);

/// Puts others in their place, as far as the blocks hold such a file.
QVariantList withArchivedMarkers(const QVariantList &applications, const QMMarkerList::Markers &markers);

/// Has titles and the like say what the metadata says, as far as that has changed since the file was read
/// (TextsOfFile in KeptChunks.h).
QVariantList withArchivedTexts(const QVariantList &applications, const QVariantMap &metadata);
