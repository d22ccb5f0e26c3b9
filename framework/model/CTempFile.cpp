#include "framework/model/CTempFile.h"

#include "framework/services/QMVelmoraController.h"
#include "platform/base/Log.h"
#include "platform/events/Threads.h"
#include "platform/system/Folders.h"
#include "platform/system/Trash.h"

#include <QDateTime>
#include <QDir>
#include <cstdlib>
#include <fcntl.h>
#include <mutex>
#include <set>
#include <sys/file.h>

static std::mutex mutex; // guards the files

/// Those that are left when the program ends go then, and their objects whenever they like.
static std::set<CTempFile *> &files() {
    static auto *files = [] {
        std::atexit(CTempFile::DestroyTempFiles);
        return new std::set<CTempFile *>;
    }();
    return *files;
}

/// Negative: another program has locked the file, or there is none.
static platform::OpenFile lockFile(const QString &path) {
    platform::OpenFile file(open(QFile::encodeName(path), O_RDONLY | O_CLOEXEC));
    return flock(file, LOCK_EX | LOCK_NB) == 0 ? std::move(file) : platform::OpenFile();
}

CTempFile::CTempFile() {
    OpenTemporaryFile();
    _lock = lockFile(GetFileRec().GetFullName());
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

void CTempFile::DestroyTempFiles() {
    const std::lock_guard lock(mutex);
    for (CTempFile *file : files())
        file->DestroyFile();
}

/// To the Trash, or where that can't be, into a folder that nobody cleans.
static bool rescue(const QString &path, const QString &folder) {
    if (platform::moveToTrash(path))
        return true;
    const platform::Result<QString> recovered = platform::recoveredFolder(folder);
    return recovered &&
           QFile::rename(path, *recovered + '/' + QDateTime::currentDateTime().toString("yyyyMMdd-HHmmss-") +
                                   QFileInfo(path).fileName());
}

void CTempFile::CleanTempFiles() {
    const platform::Result<QString> folder =
        platform::temporaryFolder(QMVelmoraController::tempFilesVolume());
    if (!folder)
        return;
    bool any = false;
    for (const QFileInfo &file : QDir(*folder).entryInfoList({"Temp_Velm_*.velmoratemp"}, QDir::Files)) {
        if (lockFile(file.filePath()) < 0)
            continue;
        if (file.size() == 0)
            QFile::remove(file.filePath());
        else
            any |= rescue(file.filePath(), *folder);
    }
    if (any)
        platform::inMainAfter(1, QMVelmoraController::crashRecoveryMessage);
}
