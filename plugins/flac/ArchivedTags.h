#pragma once

#include "framework/model/QMMarkerList.h"

#include <QVariantList>

// The markers, titles and other tags of the WAV or AIFF file from which a FLAC file was made. They are
// stored in that file's chunks (ArchivedHeader.h). Its markers have notes that only such files support.

/// Returns the metadata of that file, or nothing if the blocks contain no such file.
QVariantMap archivedMetadata(const QVariantList &applications);

/// Replaces the markers, if the blocks contain such a file.
QVariantList withArchivedMarkers(const QVariantList &applications, const QMMarkerList::Markers &markers);

/// Replaces the texts that have changed in the metadata since the file was read (TextsOfFile in
/// KeptChunks.h), and removes the cover if the metadata has none.
QVariantList withArchivedTexts(const QVariantList &applications, const QVariantMap &metadata);
