#pragma once

#include "framework/formats/SoundPieces.h"

#include <QString>

struct MpegFrames;

/// The bytes in which a decoder looks for the next frame. Behind some files lie megabytes of zeros.
inline constexpr int MostBetweenFrames = 1 << 20;

/// Returns the sound of an undamaged MP3 file. Returns no value below 32 kHz, and for other kinds of MPEG
/// audio, because there the last bit depends on where a decoder begins.
std::optional<SoundPieces> mp3Pieces(const QString &path, const QMSoundQuality &quality,
                                     const MpegFrames &frames);
