#pragma once

#include "platform/base/Result.h"

namespace platform {

/// Moves a file, link or folder to the Trash of its volume, from where file managers can put it back. It
/// stays where it is when that volume can't have one.
Result<> moveToTrash(const QString &path);

} // namespace platform
