#pragma once

#include "framework/formats/SoundPieces.h"
#include "plugins/shared/OpusPages.h"

/// The sound of a file with one mono or stereo stream, from a decoder that is run for each piece.
std::optional<SoundPieces> opusPieces(const QString &path, const OpusPages &pages, const QString &tool,
                                      const QStringList &arguments, const QMSoundQuality &quality);
