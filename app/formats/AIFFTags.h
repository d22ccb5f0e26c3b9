#pragma once

#include "framework/base/CStream.h"
#include "framework/formats/KeptChunks.h"
#include "framework/model/QMMarkerList.h"

#include <limits>

class CFile;

// Reads and writes the chunks of AIFF files that don't contain samples: markers, titles and similar tags, and
// the speakers of the channels. All functions work on the chunk list that is open.

/// Returns the role of the chunk that is open.
ChunkRole roleOfAiffChunk(CFile &file, quint32 id);
void readAiffTags(CFile &file, QVariantMap &metadata);
/// Writes the chunks with this role that the original file had.
void writeKeptAiffChunks(CFile &file, const QVariantMap &metadata, ChunkRole role);
/// Reads markers. `names` is the way in which strings are stored in this list of chunks.
QMMarkerList::Markers readMarkerChunks(CStream &file, CStream::StringType names);
/// The most markers that a file can hold.
constexpr size_t MostAiffMarkers = std::numeric_limits<qint16>::max();
/// Writes markers. Those that an instrument in the metadata uses for its loops keep their numbers.
void writeAiffMarkers(CFile &file, QMMarkerList::Markers markers, const QVariantMap &metadata);

/// Opens the chunk with the samples and returns its length. If an interrupted recorder has left a wrong
/// length, the real one is returned. Returns nullopt if there is no such chunk.
std::optional<int64_t> openAiffSamples(CFile &file);

/// Returns the mask of the speakers, as in WAV files, or 0 if the file has none.
uint32_t readAiffSpeakers(CFile &file);
void writeAiffSpeakers(CFile &file, uint32_t mask);
