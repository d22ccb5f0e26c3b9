#pragma once

#include "plugins/ffmpeg/Media.h"

#include <memory>

class CTempFile;

/// Returns a copy of a damaged file, with empty packets instead of those whose AAC was overwritten by other
/// data, or null if there are none. Decoders can take such data for a change of the channels, and then lose
/// or move all sound behind it. In the copy, only the overwritten packets are missing.
platform::Result<std::unique_ptr<CTempFile>>
copyWithoutGarbage(const QString &path, const std::vector<Media::Stream> &sounds, QMProcessing &task);
