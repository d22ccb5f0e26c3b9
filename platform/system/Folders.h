#pragma once

#include "platform/base/Result.h"

#include <QStringList>

namespace platform {

/// Holds a property list for each domain of settings.
QString settingsFolder();

/// The folder for temporary files on the volume that holds a path, made when it is missing; nobody else may
/// write into it. On the volume of the home folder, and without a path, it lies among the user's caches.
/// Fails where the user may not make one, or somebody else has put something in its place.
Result<QString> temporaryFolder(const QString &onVolumeOf = {});

/// That folder, and all others that exist by now on volumes of this machine.
QStringList temporaryFolders(const QString &onVolumeOf);

/// Where files go that a crashed run left in such a folder, when the Trash can't take them.
Result<QString> recoveredFolder(const QString &temporaryFolder);

/// A new empty file that only the user can read. Whoever asks for it removes it.
Result<QString> newTemporaryFile(const QString &extension = {});

} // namespace platform
