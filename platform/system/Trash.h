#pragma once

#include "platform/base/Result.h"

namespace platform {

/// Moves a file, link or folder to the Trash of its volume, from which file managers can restore it, and
/// returns its new path. If the volume can't have a Trash, this fails and the file stays.
Result<QString> moveToTrash(const QString &path);

/// Replaces an old file by a new one from the same folder, and moves the old one to the Trash. The new file
/// gets the permissions and tags of the old one. Even if the program is killed, the old file is in one of the
/// two places, and after a failure both files are where they were.
Result<> replaceAndTrash(const QString &newFile, const QString &path);

} // namespace platform
