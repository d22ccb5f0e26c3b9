#pragma once

#include "framework/formats/SoundPieces.h"

#include <QString>

/// Returns the sound of a file with a single mono or stereo stream.
std::optional<SoundPieces> vorbisPieces(const QString &path, const QMSoundQuality &quality);
