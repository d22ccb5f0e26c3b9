#pragma once

#include "app/formats/KeptChunks.h"
#include "app/formats/WaveChunks.h"
#include "framework/model/QMMarkerList.h"

// What WAV files say about their sound: markers, and titles and the like. The latter stand in an ID3 tag, and
// as far as possible in a simpler list that more programs know.

/// The entries of that list that have no key, or one of several names.
constexpr char KeptWaveInfo[] = "QMWaveInfo";
/// When the sound began, in seconds after midnight. It moves with edits at the start.
constexpr char TimeReferenceKey[] = "QMTimeReference";

ChunkRole roleOf(CFile &file, const WaveChunks::Chunk &chunk);
/// With what other programs say there.
void readWaveTags(CFile &file, const WaveChunks &chunks, QVariantMap &metadata);

void writeWaveMarkers(CFile &file, const QMMarkerList::Markers &markers);
void writeWaveInfo(CFile &file, const QVariantMap &metadata);
/// Those of other programs that the file had, for a sound that was edited.
void writeKeptWaveChunks(CFile &file, const QVariantMap &metadata, double rate);
