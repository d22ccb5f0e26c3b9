#pragma once

#include "framework/formats/SoundPieces.h"
#include "plugins/shared/OggPages.h"

#include <QString>

/// Returns the sound of a file with a single mono or stereo stream.
std::optional<SoundPieces> vorbisPieces(const QString &path, const QMSoundQuality &quality);

/// Returns how much later the positions of the first stream have to be.
OggShift vorbisShift(const QString &path);
