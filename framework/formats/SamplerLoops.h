#pragma once

#include "framework/formats/KeptChunks.h"

class QMSoundSelection;

// The stretches that samplers repeat while a key is held, as WAV files have them ("smpl"). Metadata holds the
// chunk with the rate by which its places count.

/// Does nothing where there are none.
void readLoops(const QByteArray &chunk, double rate, QVariantMap &metadata);
/// The chunk for a file with that rate. Nothing: there are no loops.
std::optional<KeptChunk> loopsFor(const QVariantMap &metadata, double rate);
/// Keeps loops with their sound when a range of it, counted at that rate, gets another length. One that the
/// edit reaches into is lost with all others, and noted as such. Answers whether anything has changed.
bool moveLoops(QVariantMap &metadata, const QMSoundSelection &range, int64_t newLength, double rate);
