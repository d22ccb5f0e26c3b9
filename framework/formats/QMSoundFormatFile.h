#pragma once

#include "platform/base/Result.h"

#include <functional>

class CFile;

/// Lets a function write a new file, which takes the place of the one at the path once it is complete.
/// Whatever fails leaves the old file as it was, and nothing else behind.
platform::Result<> replaceSoundFile(const QString &path,
                                    const std::function<platform::Result<>(const QString &newFile)> &write);

/// What went wrong with a file since it was last asked.
platform::Result<> resultOf(CFile &file);

/// Writes so many bytes of a file, from its marker on, into another one. The function hears how much is done,
/// 0 to 1, and answers whether to stop: then the copy fails as cancelled.
platform::Result<> copyBytes(CFile &from, int64_t bytes, CFile &to,
                             const std::function<bool(double)> &progress);
