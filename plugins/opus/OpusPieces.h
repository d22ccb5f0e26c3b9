#pragma once

#include "framework/formats/SoundPieces.h"
#include "plugins/shared/OpusPages.h"

/// Returns the sound of a file with a single mono or stereo stream. It runs the decoder tool for each piece.
std::optional<SoundPieces> opusPieces(const QString &path, const OpusPages &pages, const QString &tool,
                                      const QStringList &arguments, const QMSoundQuality &quality);
