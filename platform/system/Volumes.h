#pragma once

#include <QList>
#include <QString>

namespace platform {

/// A file system that is mounted. Asking a network volume for its space may take long; listing never does.
struct Volume {
    QString path;
    QString name;           ///< for the user: its label, or the last part of the path
    QString uuid;           ///< empty when it has none
    bool browsable = false; ///< holds files of users, not of the system
    bool local = false;

    bool isWritable() const;       ///< by this user, at the top, or in the home folder that it holds
    qint64 size() const;           ///< in bytes, 0 when unknown
    qint64 availableSpace() const; ///< to this user, likewise
};

/// In the order in which they were mounted.
QList<Volume> mountedVolumes();

/// The mount point that a file lies below, or would lie when it is made.
QString volumePath(const QString &path);

/// Whether a file lies on a disk that can be taken out or unplugged.
bool isRemovable(const QString &path);

/// Whether all who may use a file hear of a lock on it, be it from another machine.
bool hasSharedLocks(const QString &path);

} // namespace platform
