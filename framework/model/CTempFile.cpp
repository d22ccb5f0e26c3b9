#include "framework/model/CTempFile.h"

#include "framework/base/TempFilesVolume.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/base/Errors.h"
#include "platform/base/Log.h"
#include "platform/events/Threads.h"
#include "platform/system/Folders.h"
#include "platform/system/Trash.h"

#include <QCoreApplication>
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

/// For where there is no Trash: into a folder that nobody cleans. Answers that folder.
static platform::Result<QString> rescue(const QString &path, const QString &folder) {
    const platform::Result<QString> recovered = platform::recoveredFolder(folder);
    if (recovered &&
        !QFile::rename(path, *recovered + '/' + QDateTime::currentDateTime().toString("yyyyMMdd-HHmmss-") +
                                 QFileInfo(path).fileName()))
        return platform::lastSystemError();
    return recovered;
}

namespace {

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(CTempFile)
};

} // namespace

/// Tells the user that a crashed run left something behind, and where it is: in a folder or, without one, in
/// the Trash.
static void tellOfRecovery(const QString &folder) {
    const QString inTrash = Texts::tr(
        "One or several temporary files were recovered and placed into your trash bin. You may be able to "
        "recover some of their content with the 'Import Raw Data' function.");
    const QString inFolder = Texts::tr(
        "One or several temporary files were recovered and placed into the folder '%1'. You may be able to "
        "recover some of their content with the 'Import Raw Data' function.");
    QMErrorPresenter::showMessage(Texts::tr("Crash recovery"),
                                  folder.isEmpty() ? inTrash : inFolder.arg(folder));
}

void CTempFile::CleanTempFiles() {
    const platform::Result<QString> folder = platform::temporaryFolder(tempFilesVolume());
    if (!folder)
        return;
    bool inTrash = false;
    QString elsewhere;
    for (const QFileInfo &file : QDir(*folder).entryInfoList({"Temp_Velm_*.velmoratemp"}, QDir::Files)) {
        if (lockFile(file.filePath()) < 0)
            continue;
        if (file.size() == 0)
            QFile::remove(file.filePath());
        else if (platform::moveToTrash(file.filePath()))
            inTrash = true;
        else if (const platform::Result<QString> recovered = rescue(file.filePath(), *folder))
            elsewhere = *recovered;
    }
    if (inTrash || !elsewhere.isEmpty())
        platform::inMainAfter(1, [=] { tellOfRecovery(elsewhere); });
}
