#pragma once

#include "platform/base/Result.h"

#include <functional>

class CFile;

/// Calls a function that writes a new file, and moves that file to the path when it is complete. On any
/// failure, the old file stays unchanged and the new one is removed.
platform::Result<> replaceSoundFile(const QString &path,
                                    const std::function<platform::Result<>(const QString &newFile)> &write);

/// Returns the first error of a file since the last call.
platform::Result<> resultOf(CFile &file);

/// Copies bytes from one file to another, beginning at the marker. Progress is called with the part that is
/// done, from 0 to 1. If it returns true, the copy fails as cancelled.
platform::Result<> copyBytes(CFile &from, int64_t bytes, CFile &to,
                             const std::function<bool(double)> &progress);
