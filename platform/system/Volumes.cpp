#include "platform/system/Volumes.h"

#include "platform/events/CrashStack.h"
#include "platform/system/Files.h"

#include <QDir>
#include <QFile>
#include <QHash>
#include <QStorageInfo>
#include <memory>
#include <mntent.h>
#include <mutex>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <thread>
#include <unistd.h>

namespace platform {

namespace {

struct Mount {
    QString device;
    QString path;
    QString type;
    QStringList options;
};

/// Reads the list of the kernel, so that a server that doesn't answer can't block this. If two volumes are
/// mounted at one path, only the later one is visible.
QList<Mount> mounts() {
    QList<Mount> found;
    const std::unique_ptr<FILE, int (*)(FILE *)> table(setmntent("/proc/self/mounts", "re"), endmntent);
    mntent entry;
    char text[16384];
    while (table && getmntent_r(table.get(), &entry, text, sizeof text)) {
        const QString path = QFile::decodeName(entry.mnt_dir);
        found.removeIf([&](const Mount &hidden) { return hidden.path == path; });
        if (strcmp(entry.mnt_type, "autofs") != 0)
            found.append({QFile::decodeName(entry.mnt_fsname), path, entry.mnt_type,
                          QString(entry.mnt_opts).split(',')});
    }
    return found;
}

bool isIn(const QString &path, const QString &folder) {
    return path == folder || path.startsWith(folder.endsWith('/') ? folder : folder + '/');
}

bool isDisk(const Mount &mount) { return mount.device.startsWith("/dev/"); }

/// Returns whether a volume isn't on a server. Servers have names like "//server/share", "server:/folder" or
/// an address, and GNOME's have none.
bool isLocal(const Mount &mount) {
    if (mount.type == "fuse.gvfsd-fuse")
        return false;
    return isDisk(mount) || !(mount.device.startsWith("//") || mount.device.contains(':'));
}

/// Among servers, only those of NFS are certain to share locks, and to let the owner of a lock continue
/// writing.
bool hasSharedLocks(const Mount &mount) {
    if (mount.type.startsWith("nfs"))
        return !mount.options.contains("local_lock=all") && !mount.options.contains("local_lock=flock");
    return isLocal(mount);
}

/// Returns whether this is a file system with information about the kernel. Changed roots and containers
/// mount them anywhere.
bool isOfKernel(const Mount &mount) {
    static const QStringList types = {"binfmt_misc", "bpf",       "cgroup",     "cgroup2",  "configfs",
                                      "debugfs",     "devpts",    "devtmpfs",   "efivarfs", "fusectl",
                                      "hugetlbfs",   "mqueue",    "nsfs",       "proc",     "pstore",
                                      "rpc_pipefs",  "selinuxfs", "securityfs", "sysfs",    "tracefs"};
    return types.contains(mount.type);
}

bool isBrowsable(const Mount &mount) {
    if (isIn(QDir::home().canonicalPath(), mount.path) || isIn(mount.path, "/run/media"))
        return true;
    if (isOfKernel(mount) || mount.type == "squashfs" || mount.path.contains("/.") || mount.path == "/tmp")
        return false;
    for (const char *ofSystem : {"/boot", "/dev", "/etc", "/proc", "/run", "/snap", "/sys", "/usr", "/var"})
        if (isIn(mount.path, ofSystem))
            return false;
    return !isLocal(mount) || QFileInfo(mount.path).isDir(); // containers also mount single files
}

QString uuidOf(const Mount &mount) {
    const QString disk = isDisk(mount) ? QFileInfo(mount.device).canonicalFilePath() : QString();
    for (const QFileInfo &link : QDir("/dev/disk/by-uuid").entryInfoList(QDir::Files | QDir::System))
        if (!disk.isEmpty() && link.canonicalFilePath() == disk)
            return link.fileName();
    return {};
}

QString nameOf(const Mount &mount) {
    const QString label = isDisk(mount) ? QStorageInfo(mount.path).name() : QString();
    if (!label.isEmpty())
        return label;
    return mount.path == "/" ? mount.path : QFileInfo(mount.path).fileName();
}

QString existingPart(const QString &path) {
    QFileInfo info(QDir::current().absoluteFilePath(path));
    while (!info.exists() && !info.isRoot())
        info.setFile(info.path());
    return info.canonicalFilePath();
}

Mount mountOf(const QString &path) {
    const QString place = existingPart(path);
    Mount found{{}, "/", {}, {}};
    for (const Mount &mount : mounts())
        if (isIn(place, mount.path) && mount.path.size() >= found.path.size())
            found = mount;
    return found;
}

} // namespace

bool Volume::isWritable() const {
    const QString home = QDir::homePath();
    return access(QFile::encodeName(volumePath(home) == path ? home : path), W_OK) == 0;
}

qint64 Volume::size() const { return std::max<qint64>(0, QStorageInfo(path).bytesTotal()); }

qint64 Volume::availableSpace() const { return std::max<qint64>(0, QStorageInfo(path).bytesAvailable()); }

VolumeAnswer askVolume(const Volume &volume) {
    static std::mutex mutex;
    static QHash<QString, VolumeAnswer> answers;
    const std::lock_guard lock(mutex);
    VolumeAnswer &answer = answers[volume.path];
    if (answer.state.valid() && !answer.isThere())
        return answer;
    std::packaged_task<VolumeState()> ask(
        [volume] { return VolumeState(volume.size(), volume.availableSpace(), volume.isWritable()); });
    answer = {ask.get_future().share(), std::chrono::steady_clock::now()};
    std::thread([ask = std::move(ask)]() mutable {
        const CrashStack stack;
        ask();
    }).detach();
    return answer;
}

QList<Volume> mountedVolumes() {
    QList<Volume> volumes;
    for (const Mount &mount : mounts())
        volumes.append({mount.path, nameOf(mount), uuidOf(mount), isBrowsable(mount), isLocal(mount)});
    return volumes;
}

QString volumePath(const QString &path) { return mountOf(path).path; }

/// The kernel stores this for the whole disk, whose folder contains those of its partitions.
bool isRemovable(const QString &path) {
    struct stat device;
    if (stat(QFile::encodeName(mountOf(path).device), &device) != 0 || !S_ISBLK(device.st_mode))
        return false;
    const QString block =
        QFileInfo(QString("/sys/dev/block/%1:%2").arg(major(device.st_rdev)).arg(minor(device.st_rdev)))
            .canonicalFilePath();
    const auto saysSo = [](const QString &folder) {
        const Result<QByteArray> removable = readFile(folder + "/removable");
        return removable && removable->trimmed() == "1";
    };
    return block.contains("/usb") || saysSo(block) || saysSo(QFileInfo(block).path());
}

bool hasSharedLocks(const QString &path) { return hasSharedLocks(mountOf(path)); }

} // namespace platform
