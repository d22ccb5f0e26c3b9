#include "framework/model/CTempFile.h"

#include "framework/base/TempFilesVolume.h"
#include "framework/model/LostRecordings.h"
#include "framework/model/QMDataFragment.h"
#include "platform/system/Folders.h"

#include <QCoreApplication>
#include <QDir>
#include <cstdlib>
#include <mutex>
#include <set>

static std::mutex mutex; // guards the files

/// Those that are left when the program ends go then, and their objects whenever they like.
static std::set<CTempFile *> &files() {
    static auto *files = [] {
        std::atexit(CTempFile::DestroyTempFiles);
        return new std::set<CTempFile *>;
    }();
    return *files;
}

[[noreturn]] static void failToStore() {
    throw QMStorageError(QCoreApplication::translate(
        "QMDataFragment",
        "The temporary file could not be resized. Make sure that you have writing permissions and "
        "that there is sufficient free space on the disk used for temporary files"));
}

CTempFile::CTempFile(const QString &endOfName) {
    do { // another copy that starts may take it for a leftover before it is locked
        OpenTemporaryFile(endOfName);
        if (!IsValid())
            failToStore();
        _lock = platform::lockFile(GetFileRec().GetFullName(), platform::WhenFree);
    } while (!QFile::exists(GetFileRec().GetFullName()));
    const std::lock_guard lock(mutex);
    files().insert(this);
}

CTempFile::~CTempFile() {
    {
        const std::lock_guard lock(mutex);
        files().erase(this);
    }
    DestroyFile();
}

void CTempFile::Store(const void *from, int64_t position, int64_t bytes) {
    if (!WriteBlock(from, position, bytes))
        failToStore();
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

void CTempFile::CleanTempFiles(const std::function<void(const QString &path)> &openRecording) {
    platform::removeUnfinished();
    const QStringList folders = platform::temporaryFolders(tempFilesVolume());
    for (const QString &folder : folders)
        for (const QFileInfo &file : QDir(folder).entryInfoList({"Temp_Velm_*.velmoratemp"}, QDir::Files))
            if (const auto lock = platform::lockFile(file.filePath(), platform::IfFree); lock >= 0)
                QFile::remove(file.filePath());
    giveBackRecordings(folders, openRecording);
}
