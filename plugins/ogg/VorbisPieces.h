#pragma once

#include "framework/formats/SoundPieces.h"

#include <QString>

/// The sound of a file with one mono or stereo stream.
std::optional<SoundPieces> vorbisPieces(const QString &path, const QMSoundQuality &quality);
