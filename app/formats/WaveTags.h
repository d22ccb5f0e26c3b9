#pragma once

#include "app/formats/WaveChunks.h"
#include "framework/formats/KeptChunks.h"
#include "framework/model/QMMarkerList.h"

// Reads and writes markers and tags of WAV files. Tags are stored in an ID3 tag and, as far as possible, also
// in a simpler list that more programs support.

/// The key in the metadata for the ID of the chunk with the ID3 tag. It exists if that chunk is within the
/// form, and not behind it.
constexpr char TagInForm[] = "QMWaveTag";

ChunkRole roleOf(CFile &file, const WaveChunks::Chunk &chunk);
/// Also reads the tags that other programs write.
void readWaveTags(CFile &file, const WaveChunks &chunks, QVariantMap &metadata);

void writeWaveMarkers(CFile &file, const QMMarkerList::Markers &markers);
void writeWaveInfo(CFile &file, const QVariantMap &metadata);
/// Writes chunks of other programs that the original file had. Call it for a sound that was edited.
void writeKeptWaveChunks(CFile &file, const QVariantMap &metadata, double rate);
