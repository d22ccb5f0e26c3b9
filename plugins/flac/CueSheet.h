#pragma once

#include "framework/model/QMMarkerList.h"

#include <FLAC/format.h>
#include <QVariantMap>

// The tracks of a disc in a FLAC file become markers, whose notes contain all other data of the tracks. A
// track ends at the pause before the next one, and so does the region of its marker.

/// Returns the tracks, and adds the data about the whole disc to the metadata.
QMMarkerList::Markers readCueSheet(const FLAC__StreamMetadata_CueSheet &sheet, QVariantMap &metadata);

/// Returns the content of the block for a sound of that length, if the sound came with a cue sheet. The size
/// doesn't depend on the length. Returns an empty array if there is no cue sheet, or none of its tracks is
/// left.
QByteArray cueSheetFor(const QVariantMap &metadata, double rate, int64_t frames);
/// Returns the length of the sound in frames that such a block contains.
int64_t framesIn(const QByteArray &cueSheet);
