#pragma once

#include <QList>
#include <QString>
#include <chrono>
#include <future>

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

/// What only the volume itself knows.
struct VolumeState {
    qint64 size = 0;
    qint64 availableSpace = 0;
    bool isWritable = false;
};

struct VolumeAnswer {
    std::shared_future<VolumeState> state;
    std::chrono::steady_clock::time_point askedAt;

    bool isThere() const { return state.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }
};

/// Asks a volume on a thread of its own, which is all that a server without an answer holds up: nobody has to
/// wait for it, not even the end of the program. While it owes an answer it isn't asked again.
VolumeAnswer askVolume(const Volume &volume);

/// In the order in which they were mounted.
QList<Volume> mountedVolumes();

/// The mount point that a file lies below, or would lie when it is made.
QString volumePath(const QString &path);

/// Whether a file lies on a disk that can be taken out or unplugged.
bool isRemovable(const QString &path);

/// Whether all who may use a file hear of a lock on it, be it from another machine.
bool hasSharedLocks(const QString &path);

} // namespace platform
