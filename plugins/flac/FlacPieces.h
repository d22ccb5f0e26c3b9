#pragma once

#include "framework/formats/SoundPieces.h"

#include <FLAC/format.h>
#include <QString>

/// The sound of a whole FLAC file, mono or stereo, whose first block tells how long it is.
std::optional<SoundPieces> flacPieces(const QString &path, const FLAC__StreamMetadata_StreamInfo &info);
