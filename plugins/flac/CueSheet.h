#pragma once

#include "framework/model/QMMarkerList.h"

#include <FLAC/format.h>
#include <QVariantMap>

// The tracks of a disc in a FLAC file are markers, whose notes have what else is known of each. A track ends
// where the pause before the next one begins, and so does its marker's length.

/// Answers the tracks. What holds for the whole disc goes into metadata.
QMMarkerList::Markers readCueSheet(const FLAC__StreamMetadata_CueSheet &sheet, QVariantMap &metadata);

/// The contents of the block for a sound of that length, if it came with a cue sheet: their size doesn't
/// depend on the length. Empty: there is none, or none of its tracks is left.
QByteArray cueSheetFor(const QVariantMap &metadata, double rate, int64_t frames);
/// How long the sound is, as such a block says.
int64_t framesIn(const QByteArray &cueSheet);
