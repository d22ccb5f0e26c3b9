#pragma once

#include "app/formats/WaveChunks.h"
#include "framework/formats/KeptChunks.h"
#include "framework/model/QMMarkerList.h"

// What WAV files say about their sound: markers, and titles and the like. The latter stand in an ID3 tag, and
// as far as possible in a simpler list that more programs know.

/// In metadata: the name of the chunk that holds the ID3 tag, if that is a part of the form. Others lie
/// behind it.
constexpr char TagInForm[] = "QMWaveTag";

ChunkRole roleOf(CFile &file, const WaveChunks::Chunk &chunk);
/// With what other programs say there.
void readWaveTags(CFile &file, const WaveChunks &chunks, QVariantMap &metadata);

void writeWaveMarkers(CFile &file, const QMMarkerList::Markers &markers);
void writeWaveInfo(CFile &file, const QVariantMap &metadata);
/// Those of other programs that the file had, for a sound that was edited.
void writeKeptWaveChunks(CFile &file, const QVariantMap &metadata, double rate);
