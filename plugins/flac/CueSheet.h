#pragma once

#include <FLAC/format.h>
#include <QVariantMap>

// The tracks of a disc in a FLAC file. Where the comments have no chapters, they are the markers.

void readCueSheet(const FLAC__StreamMetadata_CueSheet &sheet, QVariantMap &metadata);

/// Without markers that are just these tracks: a file that keeps its cue sheet needs no chapters for them.
QVariantMap withoutTracks(QVariantMap metadata);

/// For a sound that is encoded anew, if it came with a cue sheet: the markers as tracks. Who encodes it owns
/// it, and sets the end of the last one. Null: there is none.
FLAC__StreamMetadata *cueSheetFor(const QVariantMap &metadata);
