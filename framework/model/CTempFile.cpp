#include "framework/model/CTempFile.h"

#include "framework/base/TempFilesVolume.h"
#include "framework/model/LostRecordings.h"
#include "framework/model/QMDataFragment.h"
#include "platform/system/Files.h"
#include "platform/system/Folders.h"
#include "platform/system/Volumes.h"

#include <QCoreApplication>
#include <QDir>
#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <mutex>
#include <set>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/statvfs.h>

static std::mutex mutex; // guards files()

/// A day of sound with all its undo steps needs hundreds of files, which most systems allow only on request.
static void allowManyFiles() {
    rlimit limit{};
    if (getrlimit(RLIMIT_NOFILE, &limit) != 0)
        return;
    limit.rlim_cur = limit.rlim_max;
    setrlimit(RLIMIT_NOFILE, &limit);
}

/// The files that exist. Those that are left at the end of the program are deleted then; their objects may be
/// destroyed later.
static std::set<CTempFile *> &files() {
    static auto *files = [] {
        allowManyFiles();
        std::atexit(CTempFile::DestroyTempFiles);
        return new std::set<CTempFile *>;
    }();
    return *files;
}

[[noreturn]] static void failToStore(int error) {
    if (error == EMFILE || error == ENFILE)
        throw QMStorageError(QCoreApplication::translate(
            "QMDataFragment",
            "So many files are open that the system allows no more for temporary data. Close some documents, "
            "or have fewer steps that can be undone."));
    throw QMStorageError(QCoreApplication::translate(
        "QMDataFragment",
        "The temporary file could not be resized. Make sure that you have writing permissions and "
        "that there is sufficient free space on the disk used for temporary files"));
}

CTempFile::CTempFile(const QString &endOfName) {
    std::set<CTempFile *> &all = files();
    do { // another copy of the program that starts may delete the file before it is locked
        OpenTemporaryFile(endOfName);
        if (!IsValid())
            failToStore(LastError());
        if (platform::hasSharedLocks(GetFileRec().GetFullName()))
            flock(Descriptor(), LOCK_EX); // shows other copies that the file is in use
    } while (!QFile::exists(GetFileRec().GetFullName()));
    const std::lock_guard lock(mutex);
    all.insert(this);
}

CTempFile::~CTempFile() {
    {
        const std::lock_guard lock(mutex);
        files().erase(this);
    }
    DestroyFile();
}

void CTempFile::CheckSpace(int64_t bytes, int64_t reserve) const {
    struct statvfs disk = {};
    if (fstatvfs(Descriptor(), &disk) != 0 || disk.f_blocks == 0) // some disks don't tell
        return;
    const auto free = int64_t(disk.f_bavail * disk.f_frsize), size = int64_t(disk.f_blocks * disk.f_frsize);
    if (free < bytes + std::min(reserve, size / 10))
        throw QMStorageError(QCoreApplication::translate(
            "QMDataFragment", "There is too little free space on the disk used for temporary files."));
}

void CTempFile::Store(const void *from, int64_t position, int64_t bytes) {
    if (!WriteBlock(from, position, bytes))
        failToStore(LastError());
}

void CTempFile::Load(void *to, int64_t position, int64_t bytes) {
    if (ReadBlock(to, position, bytes) != bytes)
        throw QMStorageError(
            QCoreApplication::translate("QMDataFragment", "A temporary file could not be read."));
}

void CTempFile::DestroyTempFiles() {
    const std::lock_guard lock(mutex);
    for (CTempFile *file : files())
        file->DestroyFile();
}

void CTempFile::CleanTempFiles(const std::function<void(const QString &path)> &openRecording,
                               const std::function<QString(const QByteArray &tag)> &titleOf) {
    platform::removeUnfinished();
    const QStringList folders = platform::temporaryFolders(tempFilesVolume());
    for (const QString &folder : folders)
        for (const QFileInfo &file : QDir(folder).entryInfoList({"Temp_Velm_*.velmoratemp"}, QDir::Files))
            if (const auto lock = platform::lockFile(file.filePath(), platform::IfFree); lock >= 0)
                QFile::remove(file.filePath());
    giveBackRecordings(folders, openRecording, titleOf);
}
