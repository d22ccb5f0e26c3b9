#include "platform/system/Files.h"

#include "platform/base/Errors.h"
#include "platform/system/Volumes.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QRandomGenerator>
#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

namespace platform {

namespace {

constexpr int NameBytes = 200; ///< of the target's name in that of its replacement

OpenFile openFile(const QString &path, int flags, mode_t mode = 0) {
    return OpenFile(open(QFile::encodeName(path), flags | O_CLOEXEC, mode));
}

Result<QString> createFile(const std::function<QString()> &nextPath, mode_t mode) {
    for (;;) {
        const QString path = nextPath();
        if (openFile(path, O_WRONLY | O_CREAT | O_EXCL, mode) >= 0)
            return path;
        if (errno != EEXIST)
            return lastSystemError();
    }
}

Result<> writeAll(int file, QByteArrayView content) {
    while (!content.empty()) {
        const ssize_t written = write(file, content.data(), size_t(content.size()));
        if (written < 0 && errno != EINTR)
            return lastSystemError();
        content = content.sliced(std::max<ssize_t>(written, 0));
    }
    return {};
}

/// Tags, types, and the access list that some folders give to their files.
void copyAttributes(const QByteArray &from, const QByteArray &to) {
    QByteArray names(XATTR_LIST_MAX, 0);
    names.truncate(std::max<ssize_t>(listxattr(from, names.data(), size_t(names.size())), 0));
    QByteArray value(XATTR_SIZE_MAX, 0);
    for (const QByteArray &name : names.split('\0')) {
        const ssize_t size = getxattr(from, name, value.data(), size_t(value.size()));
        if (size >= 0)
            setxattr(to, name, value.data(), size_t(size), 0);
    }
}

/// As far as the user may: a file in a shared folder can belong to somebody else.
void copyPermissions(const QByteArray &from, const QByteArray &to) {
    struct stat old;
    if (stat(from, &old) != 0)
        return;
    (void)(chown(to, old.st_uid, old.st_gid) == 0 || chown(to, uid_t(-1), old.st_gid) == 0);
    chmod(to, old.st_mode & 0777);
    copyAttributes(from, to);
}

/// What programs that were killed had written for a file.
void removeLeftovers(const QString &target) {
    const QFileInfo place(target);
    const QString end = endOfName(place.fileName(), NameBytes);
    const QDir folder(place.path());
    for (const QString &name : folder.entryList({".velmora-*"}, QDir::Files | QDir::Hidden))
        if (const QString path = folder.filePath(name); name.section('-', 2) == end)
            if (const OpenFile lock = lockFile(path, IfFree); lock >= 0)
                unlink(QFile::encodeName(path));
}

} // namespace

OpenFile &OpenFile::operator=(OpenFile other) noexcept {
    std::swap(_number, other._number);
    return *this;
}

OpenFile::~OpenFile() {
    if (_number >= 0)
        close(_number);
}

OpenFile lockFile(const QString &path, Locking when) {
    if (!hasSharedLocks(path))
        return OpenFile();
    OpenFile file = openFile(path, O_RDWR); // NFS locks nothing that is only read
    return file >= 0 && flock(file, when == WhenFree ? LOCK_EX : LOCK_EX | LOCK_NB) == 0 ? std::move(file)
                                                                                         : OpenFile();
}

Result<QString> createPrivateFile(const std::function<QString()> &nextPath) {
    return createFile(nextPath, 0600);
}

Result<> createPrivateFolder(const QString &path) {
    std::error_code failure;
    std::filesystem::create_directories(QFile::encodeName(QFileInfo(path).path()).toStdString(), failure);
    if (failure)
        return errorWithCode(failure.value());
    if (mkdir(QFile::encodeName(path), 0700) != 0 && errno != EEXIST)
        return lastSystemError();
    return {};
}

Result<> createPrivateFolderAmongOthers(const QString &path) {
    const QByteArray name = QFile::encodeName(path);
    struct stat found;
    if ((mkdir(name, 0700) != 0 && errno != EEXIST) || lstat(name, &found) != 0)
        return lastSystemError();
    if (!S_ISDIR(found.st_mode) || found.st_uid != geteuid())
        return errorWithCode(EACCES);
    if ((found.st_mode & 077) && chmod(name, 0700) != 0)
        return lastSystemError();
    return {};
}

Result<QByteArray> readFile(const QString &path) {
    const OpenFile file = openFile(path, O_RDONLY);
    if (file < 0)
        return lastSystemError();
    QByteArray content;
    QByteArray block(1 << 16, Qt::Uninitialized);
    while (const ssize_t size = read(file, block.data(), size_t(block.size()))) {
        if (size > 0)
            content.append(block.constData(), size);
        else if (errno != EINTR)
            return lastSystemError();
    }
    return content;
}

Result<> writeFile(const QString &path, QByteArrayView content) {
    auto replacement = FileReplacement::begin(path);
    if (!replacement)
        return replacement.error();
    if (Result<> written = writeAll(openFile(replacement->path(), O_WRONLY), content); !written)
        return written;
    return replacement->commit();
}

Result<FileReplacement> FileReplacement::begin(const QString &target) {
    const QFileInfo info(target);
    const bool exists = info.exists();
    const QString path = exists ? info.canonicalFilePath() : info.absoluteFilePath();
    if (exists && access(QFile::encodeName(path), W_OK) != 0)
        return lastSystemError();

    // Nobody else reads the new content of a private file, and a new file gets what is usual in its folder.
    const QFileInfo place(path);
    const auto beside = [&] {
        const QString number = QString::number(QRandomGenerator::global()->generate(), 36);
        return place.path() + "/.velmora-" + number + "-" + endOfName(place.fileName(), NameBytes);
    };
    for (;;) {
        const auto created = createFile(beside, exists ? 0600 : 0666);
        if (!created)
            return created.error();
        OpenFile lock = lockFile(*created, WhenFree);
        if (QFile::exists(*created)) // else it was taken for a leftover before it was locked
            return FileReplacement(path, *created, std::move(lock));
    }
}

FileReplacement::~FileReplacement() {
    if (!_path.isEmpty())
        unlink(QFile::encodeName(_path));
}

Result<> FileReplacement::commit() {
    const QByteArray path = QFile::encodeName(_path);
    const QByteArray target = QFile::encodeName(_target);
    if (const OpenFile written = openFile(_path, O_RDONLY); written < 0 || fsync(written) != 0)
        return lastSystemError();
    copyPermissions(target, path);
    if (rename(path, target) != 0)
        return lastSystemError();
    _path.clear();
    _lock = OpenFile();
    removeLeftovers(_target);
    fsync(openFile(QFileInfo(_target).path(), O_RDONLY | O_DIRECTORY));
    return {};
}

QString endOfName(const QString &name, int bytes) {
    QString end = name;
    while (QFile::encodeName(end).size() > bytes)
        end.remove(0, end.front().isHighSurrogate() ? 2 : 1);
    return end;
}

} // namespace platform
