#include "platform/system/Folders.h"

#include "platform/base/Errors.h"
#include "platform/system/Files.h"
#include "platform/system/Volumes.h"

#include <QDateTime>
#include <QDir>
#include <QStandardPaths>
#include <atomic>
#include <unistd.h>

namespace platform {

namespace {

QString placeIn(QStandardPaths::StandardLocation location) {
    return QStandardPaths::writableLocation(location) + "/VelmoraPro";
}

Result<QString> made(const QString &folder, const Result<> &creation) {
    if (!creation)
        return creation.error();
    return folder;
}

QString folderAtTop(const QString &volume) {
    return QDir(volume).filePath(".VelmoraPro-" + QString::number(geteuid()));
}

QString nextNumber() {
    static std::atomic<int> last = 0;
    return QString::number(++last);
}

} // namespace

QString settingsFolder() { return placeIn(QStandardPaths::GenericConfigLocation); }

Result<QString> temporaryFolder(const QString &onVolumeOf) {
    const QString ofUser = placeIn(QStandardPaths::GenericCacheLocation);
    const QString volume = volumePath(onVolumeOf.isEmpty() ? ofUser : onVolumeOf);
    if (volume == volumePath(ofUser) || volume == volumePath(QDir::homePath()))
        return made(ofUser, createPrivateFolder(ofUser));
    const QString atTop = folderAtTop(volume);
    return made(atTop, createPrivateFolderAmongOthers(atTop));
}

QStringList temporaryFolders(const QString &onVolumeOf) {
    QStringList folders;
    const auto add = [&](const QString &volume) {
        if (const auto folder = temporaryFolder(volume); folder && !folders.contains(*folder))
            folders.append(*folder);
    };
    add({});
    add(onVolumeOf);
    for (const Volume &volume : mountedVolumes())
        if (volume.local && QFileInfo::exists(folderAtTop(volume.path)))
            add(volume.path);
    return folders;
}

Result<QString> recoveredFolder(const QString &temporaryFolder) {
    const QString folder = temporaryFolder + "/Recovered";
    return made(folder, createPrivateFolder(folder));
}

Result<QString> newTemporaryFile(const QString &extension) {
    const auto folder = temporaryFolder();
    if (!folder)
        return folder;
    const QString start = *folder + "/File-" + QString::number(QDateTime::currentMSecsSinceEpoch()) + "-";
    const QString end = extension.isEmpty() ? QString() : "." + extension;
    return createPrivateFile([&] { return start + nextNumber() + end; });
}

} // namespace platform
