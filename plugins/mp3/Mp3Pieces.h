#pragma once

#include "framework/formats/SoundPieces.h"

#include <QString>

struct MpegFrames;

/// The sound of a whole MP3 file. Nothing where decoders that begin anywhere don't agree in the last bit:
/// below 32 kHz, and in other kinds of MPEG audio.
std::optional<SoundPieces> mp3Pieces(const QString &path, const QMSoundQuality &quality,
                                     const MpegFrames &frames);
