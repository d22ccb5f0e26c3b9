#pragma once

#include "framework/formats/SoundPieces.h"

#include <FLAC/format.h>
#include <QString>

/// Returns the sound of an undamaged FLAC file in mono or stereo, if its first block contains the length.
std::optional<SoundPieces> flacPieces(const QString &path, const FLAC__StreamMetadata_StreamInfo &info);
