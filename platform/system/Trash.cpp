#include "platform/system/Trash.h"

#include "platform/base/Errors.h"
#include "platform/system/Files.h"
#include "platform/system/Volumes.h"

#include <QDateTime>
#include <QDir>
#include <QStandardPaths>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

// This follows the common layout of the desktops' Trash. QFile::moveToTrash of Qt 6.4 moves files into the
// current folder if it can't create a Trash, and never returns if it can't write into one.

namespace platform {

namespace {

QString trashOfUser() {
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/Trash";
}

/// Returns whether a folder is a Trash that an administrator has created for all users of a volume. Each user
/// has a folder of his own inside it.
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

/// Returns the information by which file managers can restore a file.
QByteArray noteFor(const std::filesystem::path &path) {
    return "[Trash Info]\nPath=" + QByteArray(path.c_str()).toPercentEncoding("/") +
           "\nDeletionDate=" + QDateTime::currentDateTime().toString("yyyy-MM-ddThh:mm:ss").toLatin1() + "\n";
}

/// A free place for a file in the Trash, with a note that contains the original path.
struct Place {
    QByteArray origin, path;
    QString note;

    Result<> moveThere() const { return rename(origin, path) == 0 ? Result<>() : lastSystemError(); }
    Result<> giveUp(const Result<> &failure) const {
        unlink(QFile::encodeName(note));
        return failure;
    }
};

/// Returns the path of a file, which may itself be a link, after resolving the links before it.
Result<std::filesystem::path> originOf(const QString &path) {
    const std::filesystem::path given =
        systemPath(QDir::cleanPath(QDir::current().absoluteFilePath(path))).toStdString();
    std::error_code failure;
    const std::filesystem::path origin = canonical(given.parent_path(), failure) / given.filename();
    struct stat found;
    if (failure)
        return errorWithCode(failure.value());
    if (lstat(origin.c_str(), &found) != 0)
        return lastSystemError();
    return origin;
}

Result<Place> makePlace(const QString &path) {
    const Result<std::filesystem::path> origin = originOf(path);
    if (!origin)
        return origin.error();
    const QString volume = volumePath(QFile::decodeName(origin->parent_path().c_str()));
    const QString trash = trashOn(volume);
    if (Result<> created = createTrash(trash); !created)
        return created.error();

    const QString ending = endOfName(QFile::decodeName(origin->filename().c_str()), 230);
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
    const Place place = {origin->c_str(), QFile::encodeName(trash + "/files/" + name), *note};
    const bool isOfUser = trash == trashOfUser();
    const auto noted =
        isOfUser ? *origin : origin->lexically_relative(QFile::encodeName(volume).toStdString());
    if (Result<> written = writeFile(*note, noteFor(noted)); !written)
        return place.giveUp(written).error();
    return place;
}

} // namespace

Result<QString> moveToTrash(const QString &path) {
    const Result<Place> place = makePlace(path);
    if (!place)
        return place.error();
    if (const Result<> moved = place->moveThere(); !moved)
        return place->giveUp(moved).error();
    return QFile::decodeName(place->path);
}

Result<> replaceAndTrash(const QString &newFile, const QString &path) {
    const Result<Place> place = makePlace(path);
    if (!place)
        return place.error();
    // With a hard link in the Trash, the file can be replaced in one step. Not all file systems support this.
    const bool isLinked = link(place->origin, place->path) == 0;
    if (!isLinked)
        if (Result<> moved = place->moveThere(); !moved)
            return place->giveUp(moved);
    copyPermissions(QFile::decodeName(place->path), newFile);
    if (rename(systemPath(newFile), place->origin) == 0)
        return {};
    const Result<> failure = lastSystemError();
    if (isLinked)
        unlink(place->path);
    else
        rename(place->path, place->origin);
    return place->giveUp(failure);
}

} // namespace platform
