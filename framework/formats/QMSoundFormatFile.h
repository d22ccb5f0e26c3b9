#pragma once

#include "platform/base/Result.h"

#include <functional>

/// Lets a function write a new file, which takes the place of the one at the path once it is complete.
/// Whatever fails leaves the old file as it was, and nothing else behind.
platform::Result<> replaceSoundFile(const QString &path,
                                    const std::function<platform::Result<>(const QString &newFile)> &write);
