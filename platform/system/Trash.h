#pragma once

#include "platform/base/Result.h"

namespace platform {

/// Moves a file, link or folder to the Trash of its volume, from where file managers can put it back. Answers
/// where it lies there. It stays where it is when that volume can't have one.
Result<QString> moveToTrash(const QString &path);

/// Moves a new file from the same folder to the place of an old one, which goes to the Trash. The new one
/// gets the permissions and tags of the old one. Whenever the program is killed, the old one is in one of the
/// two places, and after a failure each is where it was.
Result<> replaceAndTrash(const QString &newFile, const QString &path);

} // namespace platform
