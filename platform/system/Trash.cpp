#include "platform/system/Trash.h"

#include "platform/base/Errors.h"
#include "platform/system/Files.h"
#include "platform/system/Volumes.h"

#include <QDateTime>
#include <QDir>
#include <QStandardPaths>
#include <sys/stat.h>
#include <unistd.h>

// The layout is that of the desktops' common Trash. QFile::moveToTrash of Qt 6.4 drops files into the current
// folder where it can't make a Trash, and never returns where it can't write into one.

namespace platform {

namespace {

QString trashOfUser() {
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/Trash";
}

/// An administrator can offer one Trash for all users of a volume, who have folders of their own in it.
bool isShared(const QString &trash) {
    struct stat found;
    return lstat(QFile::encodeName(trash), &found) == 0 && S_ISDIR(found.st_mode) &&
           (found.st_mode & S_ISVTX);
}

QString trashOn(const QString &volume) {
    if (volume == volumePath(trashOfUser()))
        return trashOfUser();
    const QString top = QDir(volume).filePath(".Trash");
    return top + (isShared(top) ? "/" : "-") + QString::number(geteuid());
}

Result<> createTrash(const QString &trash) {
    Result<> done =
        trash == trashOfUser() ? createPrivateFolder(trash) : createPrivateFolderAmongOthers(trash);
    for (const char *part : {"/files", "/info"})
        if (done)
            done = createPrivateFolder(trash + part);
    return done;
}

/// What file managers need to put it back.
QByteArray noteFor(const QString &path) {
    return "[Trash Info]\nPath=" + QFile::encodeName(path).toPercentEncoding("/") +
           "\nDeletionDate=" + QDateTime::currentDateTime().toString("yyyy-MM-ddThh:mm:ss").toLatin1() + "\n";
}

} // namespace

Result<> moveToTrash(const QString &path) {
    const QFileInfo file(QDir::cleanPath(path));
    if (!file.exists() && !file.isSymLink())
        return errorWithCode(ENOENT);
    const QString folder = file.dir().canonicalPath();
    const QString volume = volumePath(folder);
    const QString trash = trashOn(volume);
    if (Result<> created = createTrash(trash); !created)
        return created;

    const QString ending = endOfName(file.fileName(), 230);
    QString name;
    int number = 0;
    const auto note = createPrivateFile([&] {
        do
            name = (number++ ? QString::number(number) + " " : QString()) + ending;
        while (QDir(trash + "/files").exists(name));
        return trash + "/info/" + name + ".trashinfo";
    });
    if (!note)
        return note.error();

    const QString origin = QDir(folder).filePath(file.fileName());
    Result<> done =
        writeFile(*note, noteFor(trash == trashOfUser() ? origin : QDir(volume).relativeFilePath(origin)));
    if (done && rename(QFile::encodeName(origin), QFile::encodeName(trash + "/files/" + name)) != 0)
        done = lastSystemError();
    if (!done)
        unlink(QFile::encodeName(*note));
    return done;
}

} // namespace platform
