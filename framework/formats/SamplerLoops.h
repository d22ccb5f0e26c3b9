#pragma once

#include "framework/formats/KeptChunks.h"

class QMSoundSelection;

// The loops that samplers repeat while a key is held, as WAV files store them ("smpl"). The metadata contains
// the chunk, and the rate of its positions.

/// Adds the loops of a chunk to the metadata. Does nothing if there are none.
void readLoops(const QByteArray &chunk, double rate, QVariantMap &metadata);
/// Returns the chunk for a file with that rate, or no value if there are no loops.
std::optional<KeptChunk> loopsFor(const QVariantMap &metadata, double rate);
/// Moves the loops with their sound when the length of a range changes. The range is in frames at that rate.
/// If the edit reaches into a loop, all loops are removed, and noted as lost. Returns whether anything has
/// changed.
bool moveLoops(QVariantMap &metadata, const QMSoundSelection &range, int64_t newLength, double rate);
