#pragma once

#include "framework/base/CStream.h"
#include "framework/formats/KeptChunks.h"
#include "framework/model/QMMarkerList.h"

class CFile;

// What AIFF files hold beside their samples, in the list of chunks that is open: markers, titles and the
// like, and which speakers the channels are for.

/// Of the chunk that is open.
ChunkRole roleOfAiffChunk(CFile &file, quint32 id);
void readAiffTags(CFile &file, QVariantMap &metadata);
/// Those with that role that the file had.
void writeKeptAiffChunks(CFile &file, const QVariantMap &metadata, ChunkRole role);
/// The names of markers are written in that way in a list of chunks.
QMMarkerList::Markers readMarkerChunks(CStream &file, CStream::StringType names);
/// They keep the numbers by which the loops of an instrument in the metadata know them.
void writeAiffMarkers(CFile &file, QMMarkerList::Markers markers, const QVariantMap &metadata);

/// The length of the chunk with the samples, whatever a recorder that was interrupted has left there. None:
/// there is no such chunk.
std::optional<int64_t> openAiffSamples(CFile &file);

/// A mask as in WAV files. 0: the file doesn't say.
uint32_t readAiffSpeakers(CFile &file);
void writeAiffSpeakers(CFile &file, uint32_t mask);
