#pragma once

#include "platform/base/Result.h"

#include <QString>
#include <memory>

class CTempFile;
class QMProcessing;

/// Returns a copy of an MPEG-4 file in which free space takes the place of fragments whose beginning was
/// overwritten by other data, or null if there are none. ffmpeg reads no further than to the first of them.
platform::Result<std::unique_ptr<CTempFile>> copyWithoutBrokenFragments(const QString &path,
                                                                        QMProcessing &task);
