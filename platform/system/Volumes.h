#pragma once

#include <QList>
#include <QString>
#include <chrono>
#include <future>

namespace platform {

/// A mounted file system. Functions that ask a network volume about its state may take long; listing volumes
/// never does.
struct Volume {
    QString path;
    QString name;           ///< for the user: its label, or the last part of the path
    QString uuid;           ///< empty when it has none
    bool browsable = false; ///< contains files of users, not of the system
    bool local = false;

    bool isWritable() const;       ///< by this user, in its top folder or in the home folder on it
    qint64 size() const;           ///< in bytes; 0 if unknown
    qint64 availableSpace() const; ///< in bytes for this user; 0 if unknown
};

/// The facts that only the volume itself knows.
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

/// Asks a volume for its state on a separate thread. If a server doesn't answer, nobody has to wait for that
/// thread, not even at the end of the program. The volume isn't asked again until it has answered.
VolumeAnswer askVolume(const Volume &volume);

/// Returns the volumes in the order in which they were mounted.
QList<Volume> mountedVolumes();

/// Returns the mount point of a file, which needn't exist yet.
QString volumePath(const QString &path);

/// Returns whether a file lies on a disk that can be taken out or unplugged.
bool isRemovable(const QString &path);

/// Returns whether locks on a file are seen by everybody who can use it, including other machines.
bool hasSharedLocks(const QString &path);

} // namespace platform
