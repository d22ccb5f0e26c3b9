#pragma once

#include "framework/base/CFile.h"
#include "plugins/ffmpeg/FileTags.h"

/// Both set a stream to the number format of Core Audio files. openCaf also opens the list of chunks in an
/// existing file, and startCaf begins a new one.
void openCaf(CFile &file);
void startCaf(CFile &file);

/// Creates a CAF file with the AAC sound of an ADTS file that ffmpeg has written, because ffmpeg itself can't
/// put this sound into a CAF file.
platform::Result<> cafFromAdts(const QString &adts, const QString &caf, Extent extent);
