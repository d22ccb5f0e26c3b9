#pragma once

#include "platform/base/Result.h"

#include <QStringList>

namespace platform {

/// Returns the folder that contains a property list for each domain of settings.
QString settingsFolder();

/// Returns the folder for temporary files on the volume of a path, and creates it if it is missing; only the
/// user can write there. On the volume of the home folder, and without a path, it lies in the user's cache
/// folder. Fails if the user can't create it, or if another user has created something under its name.
Result<QString> temporaryFolder(const QString &onVolumeOf = {});

/// Returns that folder and all existing ones on other volumes of this machine.
QStringList temporaryFolders(const QString &onVolumeOf);

/// Returns the folder for files that a crashed run left in a temporary folder, for the case that the Trash
/// can't take them.
Result<QString> recoveredFolder(const QString &temporaryFolder);

/// Creates an empty temporary file that only the user can read. The caller has to remove it.
Result<QString> newTemporaryFile(const QString &extension = {});

} // namespace platform
