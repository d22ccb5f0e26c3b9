#pragma once

#include "framework/model/QMMarkerList.h"

class CFile;

// What AIFF files hold beside their samples, in the list of chunks that is open: markers, titles and the
// like, and which speakers the channels are for.

/// Whether a chunk of that name holds some of it, or says which of the markers are for what.
bool isAiffTag(quint32 id);
void readAiffTags(CFile &file, QVariantMap &metadata);
void writeAiffMarkers(CFile &file, QMMarkerList::Markers markers);

/// A mask as in WAV files. 0: the file doesn't say.
uint32_t readAiffSpeakers(CFile &file);
void writeAiffSpeakers(CFile &file, uint32_t mask);
