#pragma once

#include "framework/base/CFile.h"
#include "plugins/ffmpeg/FileTags.h"

/// Makes a stream read and write as Core Audio files want it, and opens the list of chunks in one.
void openCaf(CFile &file);
void startCaf(CFile &file);

/// Writes AAC sound into a new CAF file, which ffmpeg can't do: it has put the sound into an ADTS file.
platform::Result<> cafFromAdts(const QString &adts, const QString &caf, Extent extent);
