#pragma once

#include <QVariantMap>

class CFile;
struct WaveChunks;

// What WAV files say about their sound: markers, and titles and the like. The latter stand in an ID3 tag, and
// as far as possible in a simpler list that more programs know.

void readWaveTags(CFile &file, const WaveChunks &chunks, QVariantMap &metadata);

/// At the marker. The factor turns the positions of markers into those in the file.
void writeWaveMarkers(CFile &file, const QVariantMap &metadata, double factor);
void writeWaveInfo(CFile &file, const QVariantMap &metadata);
void writeWaveId3(CFile &file, QVariantMap metadata);
