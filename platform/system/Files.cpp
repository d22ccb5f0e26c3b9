#include "platform/system/Files.h"

#include "platform/base/Errors.h"
#include "platform/base/Text.h"
#include "platform/system/Folders.h"
#include "platform/system/Volumes.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>
#include <utility>
#include <vector>

namespace platform {

namespace {

constexpr int NameBytes = 200; ///< the most bytes that a replacement's name takes from its target's name
constexpr int MostLinks = 40;
constexpr const char *FolderEnding = ".files";

OpenFile openFile(const QString &path, int flags, mode_t mode = 0) {
    return OpenFile(open(systemPath(path), flags | O_CLOEXEC, mode));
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

/// Fails for pipes and devices, which have no end, or block.
Result<> checkIsFile(const struct stat &found) {
    if (S_ISREG(found.st_mode))
        return {};
    return errorWithCode(S_ISDIR(found.st_mode) ? EISDIR : ESPIPE);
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

/// Appends the content of one file to another.
Result<> appendContent(const QString &from, const QString &to) {
    const OpenFile content = openFile(from, O_RDONLY), copy = openFile(to, O_WRONLY | O_APPEND);
    if (content < 0 || copy < 0)
        return lastSystemError();
    QByteArray block(1 << 20, Qt::Uninitialized);
    while (const ssize_t size = read(content, block.data(), size_t(block.size()))) {
        if (size < 0 && errno != EINTR)
            return lastSystemError();
        if (Result<> written = writeAll(copy, {block.constData(), std::max<ssize_t>(size, 0)}); !written)
            return written;
    }
    return {};
}

/// Copies tags, types, and the access list that some folders pass on to their files.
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

/// Creates a link to an unfinished file, by which the next start finds it. Returns an empty text if that
/// isn't possible.
QString noteUnfinished(const QString &path) {
    const Result<QString> folder = temporaryFolder();
    if (!folder)
        return {};
    const QString note = *folder + "/Unfinished-" + QFileInfo(path).fileName().section('-', 1, 1);
    return symlink(systemPath(path), QFile::encodeName(note)) == 0 ? note : QString();
}

/// Returns the path of the entry in a folder whose name looks like this text. If several do, it returns none
/// of them, so that nobody changes another file than the chosen one.
std::filesystem::path entryOf(const std::filesystem::path &folder, const QString &text) {
    std::error_code failure;
    std::vector<std::string> alike;
    if (text.contains(QChar::ReplacementCharacter))
        for (const auto &entry : std::filesystem::directory_iterator(folder, failure))
            if (QFile::decodeName(entry.path().filename().c_str()) == text)
                alike.push_back(entry.path().filename());
    return alike.size() == 1 ? alike.front() : QFile::encodeName(text).toStdString();
}

/// Returns whether a link may be followed. In a folder that everybody shares, such as /tmp, other users could
/// create links to any of the user's files. Systems that protect links apply the same rule.
bool mayFollow(const std::filesystem::path &link) {
    constexpr mode_t Shared = S_ISVTX | S_IWOTH;
    struct stat found, folder;
    if (lstat(link.c_str(), &found) != 0 || stat(link.parent_path().c_str(), &folder) != 0)
        return false;
    return (folder.st_mode & Shared) != Shared || found.st_uid == geteuid() || found.st_uid == folder.st_uid;
}

/// Returns the path of the file to which a path leads; the file needn't exist.
Result<QByteArray> placeOf(const QString &path) {
    std::filesystem::path place = systemPath(QFileInfo(path).absoluteFilePath()).toStdString();
    std::error_code failure;
    for (int links = 0; links < MostLinks && is_symlink(place, failure); links++) {
        if (!mayFollow(place))
            return errorWithText(
                QCoreApplication::translate(
                    "Files",
                    "Somebody else has put a link there, in a folder that all share. It isn't followed."),
                EACCES);
        place = place.parent_path() / read_symlink(place, failure);
    }
    return QByteArray::fromStdString(place.string());
}

} // namespace

Result<QString> followedPath(const QString &path) {
    const Result<QByteArray> place = placeOf(path);
    return place ? Result<QString>(QFile::decodeName(*place)) : place.error();
}

QByteArray systemPath(const QString &path) {
    const QByteArray name = QFile::encodeName(path);
    if (!path.contains(QChar::ReplacementCharacter) || access(name, F_OK) == 0)
        return name;
    std::filesystem::path place = path.startsWith('/') ? "/" : ".";
    for (const QString &part : path.split('/', Qt::SkipEmptyParts))
        place /= entryOf(place, part);
    return QByteArray::fromStdString(place.string());
}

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
    OpenFile file = openFile(path, O_RDWR); // NFS can't lock files that are opened only for reading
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

QFileInfoList entriesIn(const QString &folder,
                        const std::function<void(const QString &name, bool isFolder)> &skipped) {
    QFileInfoList entries;
    std::error_code failure;
    for (std::filesystem::directory_iterator entry(systemPath(folder).toStdString(), failure), end;
         !failure && entry != end; entry.increment(failure)) {
        const std::string bytes = entry->path().filename();
        std::error_code unknown;
        if (const auto name = decodeText(bytes, Encoding::Utf8))
            entries += QFileInfo(QDir(folder), *name);
        else if (skipped)
            skipped(QString::fromLatin1(bytes), entry->is_directory(unknown));
    }
    return entries;
}

void removeFolder(const QString &path) {
    std::error_code failure;
    std::filesystem::remove_all(systemPath(path).toStdString(), failure);
}

void copyPermissions(const QString &from, const QString &to) {
    const QByteArray old = systemPath(from), path = systemPath(to);
    struct stat found;
    if (stat(old, &found) != 0)
        return;
    // A file in a shared folder may belong to another user.
    (void)(chown(path, found.st_uid, found.st_gid) == 0 || chown(path, uid_t(-1), found.st_gid) == 0);
    chmod(path, found.st_mode & 0777);
    copyAttributes(old, path);
}

Result<> moveToFreePath(const QString &from, const QString &to) {
    const QByteArray old = systemPath(from), path = systemPath(to);
    if (renameat2(AT_FDCWD, old, AT_FDCWD, path, RENAME_NOREPLACE) == 0)
        return {};
    if (errno != EINVAL && errno != ENOSYS)
        return lastSystemError();
    struct stat found; // checked here, because the file system doesn't
    if (lstat(path, &found) == 0)
        return errorWithCode(EEXIST);
    return rename(old, path) == 0 ? Result<>() : lastSystemError();
}

Result<> exchangePaths(const QString &a, const QString &b) {
    if (renameat2(AT_FDCWD, systemPath(a), AT_FDCWD, systemPath(b), RENAME_EXCHANGE) != 0)
        return lastSystemError();
    return {};
}

Result<QByteArray> readFile(const QString &path, int64_t mostBytes) {
    const OpenFile file = openFile(path, O_RDONLY | O_NONBLOCK);
    struct stat found = {};
    if (file < 0 || fstat(file, &found) != 0)
        return lastSystemError();
    if (const Result<> checked = checkIsFile(found); !checked)
        return checked.error();
    if (found.st_size > mostBytes)
        return errorWithCode(EFBIG);
    QByteArray content;
    content.reserve(found.st_size);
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
    const Result<QByteArray> path = placeOf(target);
    if (!path)
        return path.error();
    struct stat old = {};
    const bool exists = stat(*path, &old) == 0;
    if (const Result<> checked = exists ? checkIsFile(old) : Result<>(); !checked)
        return checked.error();
    if (exists && access(*path, W_OK) != 0)
        return lastSystemError();

    // The new content of a private file must not be readable for others.
    auto replacement = begin(*path, exists ? 0600 : 0666);
    // GNOME's network folders only take files that are written from their beginning to their end.
    if (replacement && openFile(replacement->_path, O_RDWR) < 0 && errno == EOPNOTSUPP) {
        const Result<QString> folder = temporaryFolder();
        auto draft = folder ? beginIn(*folder, QFileInfo(replacement->_path).fileName()) : folder.error();
        if (!draft)
            return draft;
        replacement->_draft = std::make_unique<FileReplacement>(std::move(*draft));
    }
    return replacement;
}

Result<FileReplacement> FileReplacement::beginIn(const QString &folder, const QString &name) {
    return begin(systemPath(QDir(folder).filePath(name)), 0666);
}

Result<FileReplacement> FileReplacement::begin(const QByteArray &target, mode_t mode) {
    const QFileInfo place(QFile::decodeName(target));
    const auto beside = [&] {
        const QString number = QString::number(QRandomGenerator::global()->generate(), 36);
        return place.path() + "/.velmora-" + number + "-" + endOfName(place.fileName(), NameBytes);
    };
    const auto created = createFile(beside, mode); // a new file gets the usual permissions of its folder
    if (!created)
        return created.error();
    OpenFile lock = lockFile(*created, WhenFree);
    return FileReplacement(target, *created, noteUnfinished(*created), std::move(lock));
}

QString FileReplacement::folder() const { return _path + FolderEnding; }

/// Removes unfinished new content, and then the note about it. If the content may still exist, because its
/// disk is away or fails, the note stays for a later start.
static void removeContent(const QString &path, const QString &note) {
    removeFolder(path + FolderEnding);
    if (unlink(systemPath(path)) == 0 || (errno == ENOENT && QFileInfo(path).dir().exists()))
        unlink(systemPath(note));
}

FileReplacement::~FileReplacement() {
    if (!_path.isEmpty())
        removeContent(_path, _note);
    else
        unlink(systemPath(_note));
}

void removeUnfinished() {
    const Result<QString> folder = temporaryFolder();
    if (!folder)
        return;
    for (const QFileInfo &note : QDir(*folder).entryInfoList({"Unfinished-*"}, QDir::Files | QDir::System)) {
        const QFileInfo file(note.symLinkTarget());
        if (access(systemPath(file.filePath()), F_OK) == 0 && lockFile(file.filePath(), IfFree) < 0)
            continue;
        if (file.fileName().startsWith(".velmora-"))
            removeContent(file.filePath(), note.filePath());
        else
            unlink(systemPath(note.filePath()));
    }
}

Result<> FileReplacement::commit() {
    if (const Result<> copied = _draft ? appendContent(_draft->path(), _path) : Result<>(); !copied)
        return copied;
    if (const OpenFile written = openFile(_path, O_RDONLY); written < 0 || fsync(written) != 0)
        return lastSystemError();
    copyPermissions(QFile::decodeName(_target), _path);
    if (rename(systemPath(_path), _target) != 0)
        return lastSystemError();
    _lock = OpenFile();
    fsync(openFile(QFileInfo(std::exchange(_path, {})).path(), O_RDONLY | O_DIRECTORY));
    return {};
}

QString fileNameFor(const QString &text, const QString &folder) {
    static const QRegularExpression refused(R"([\x01-\x1F"*:<>?\\|])");
    QString name = text;
    name.replace('/', '-').remove(QChar::Null);
    if (name.contains(refused) && !FileReplacement::beginIn(folder, "?"))
        name.replace(refused, "-");
    return name;
}

QString beginningOfName(QString name, qsizetype bytes) {
    while (QFile::encodeName(name).size() > bytes)
        name.chop(name.back().isLowSurrogate() ? 2 : 1);
    return name;
}

QString endOfName(const QString &name, int bytes) {
    QString end = name;
    while (QFile::encodeName(end).size() > bytes)
        end.remove(0, end.front().isHighSurrogate() ? 2 : 1);
    return end;
}

} // namespace platform
