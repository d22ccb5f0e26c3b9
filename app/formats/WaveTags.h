#pragma once

#include "framework/model/QMMarkerList.h"

class CFile;
struct WaveChunks;

// What WAV files say about their sound: markers, and titles and the like. The latter stand in an ID3 tag, and
// as far as possible in a simpler list that more programs know.

/// Whether a chunk of that name holds some of it.
bool isWaveTag(quint32 id);
void readWaveTags(CFile &file, const WaveChunks &chunks, QVariantMap &metadata);

void writeWaveMarkers(CFile &file, const QMMarkerList::Markers &markers);
void writeWaveInfo(CFile &file, const QVariantMap &metadata);
