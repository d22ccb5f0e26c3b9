#pragma once

#include "platform/base/Result.h"

#include <QByteArray>
#include <QFileInfo>
#include <QString>
#include <cstdint>
#include <functional>
#include <memory>

namespace platform {

/// Converts a path for system calls. Old names may contain bytes that are not UTF-8, which a QString shows as
/// replacement characters: this finds the file that matches such a text.
QByteArray systemPath(const QString &path);

/// Owns a file descriptor and closes it. A negative number means that no file is open.
class OpenFile {
public:
    explicit OpenFile(int number = -1) : _number(number) {}
    OpenFile(OpenFile &&other) noexcept : _number(other._number) { other._number = -1; }
    OpenFile &operator=(OpenFile other) noexcept;
    ~OpenFile();

    operator int() const { return _number; }

private:
    int _number;
};

enum Locking { IfFree, WhenFree };

/// Resolves all links in a path, whose file or folder needn't exist. Fails for links that other users have
/// put into shared folders.
Result<QString> followedPath(const QString &path);

/// Locks a file, for as long as the returned object exists, against all others who use this function.
/// Programs lock files that they will remove, to tell them from those that a killed program has left. The
/// lock doesn't prevent reading and writing. WhenFree waits until the file is free. Returns a negative file
/// if it is locked, missing, or on a volume without shared locks.
OpenFile lockFile(const QString &path, Locking when);

/// Creates an empty file that only its owner can read and write, and returns its path. Calls nextPath again
/// while something, even a link, has that name already.
Result<QString> createPrivateFile(const std::function<QString()> &nextPath);

/// Creates a folder, and missing ones above it, that only its owner can open. Succeeds if the folder exists.
Result<> createPrivateFolder(const QString &path);

/// The same for places where other users could have created that name: fails unless it is a folder that
/// belongs to the user.
Result<> createPrivateFolderAmongOthers(const QString &path);

/// Returns everything in a folder, also hidden files, in no order. Leaves out names that aren't valid UTF-8,
/// with which Qt can't work: from version 6.8 on, its own functions leave out all that follows such a name,
/// too. Calls `skipped` for each of these names, with its bytes as Latin-1.
QFileInfoList entriesIn(const QString &folder,
                        const std::function<void(const QString &name, bool isFolder)> &skipped = {});

/// Removes a folder with all that is in it. Links are removed, too, but never followed, even if somebody puts
/// one there meanwhile.
void removeFolder(const QString &path);

/// Copies permissions, owner and tags of a file to another one, as far as the user may.
void copyPermissions(const QString &from, const QString &to);

/// Moves a file within its volume. Fails with EEXIST if the new path exists already.
Result<> moveToFreePath(const QString &from, const QString &to);

/// Swaps two files or folders of a volume in one step. Not all file systems support this.
Result<> exchangePaths(const QString &a, const QString &b);

/// Reads a whole file. Fails for pipes, devices, and files with more bytes: those are something else than
/// what the caller expects, and might not fit into the memory.
Result<QByteArray> readFile(const QString &path, int64_t mostBytes = 1 << 27);

/// Replaces the content of a file safely, by a FileReplacement.
Result<> writeFile(const QString &path, QByteArrayView content);

/// Writes new content for a file into a separate file, which any program may fill. The old file stays
/// unchanged until commit, and whenever something fails. New content that wasn't committed is removed,
/// after a kill by removeUnfinished.
class FileReplacement {
public:
    /// The target may be an existing file or a new one. An existing one keeps its permissions, owner and
    /// tags. If it is a link, the file that it leads to is replaced or created. Fails for links that other
    /// users have put into shared folders.
    static Result<FileReplacement> begin(const QString &target);
    /// Begins a new file in a folder, whose final path is chosen when it is complete: the caller then moves
    /// it there, and doesn't call commit.
    static Result<FileReplacement> beginIn(const QString &folder, const QString &name);
    FileReplacement(FileReplacement &&) = default;
    ~FileReplacement();

    /// Returns the path of the new content: an empty file at first, with the same ending as the target.
    const QString &path() const { return _draft ? _draft->path() : _path; }
    /// Returns a folder for several files that must appear together. The caller moves it away when it is
    /// complete.
    QString folder() const;

    /// Writes all content to the disk, and then replaces the target.
    Result<> commit();

private:
    static Result<FileReplacement> begin(const QByteArray &target, mode_t mode);
    FileReplacement(const QByteArray &target, const QString &path, const QString &note, OpenFile lock) :
        _target(target), _path(path), _note(note), _lock(std::move(lock)) {}

    QByteArray _target;
    QString _path;
    QString _note;  ///< by which the next start finds the new content if this program is killed
    OpenFile _lock; ///< held while the new content is being written
    /// Has the new content until commit, if it can't be written beside the target.
    std::unique_ptr<FileReplacement> _draft;
};

/// Removes the unfinished new content that killed programs have left, on any volume. Called at the start of
/// the program.
void removeUnfinished();

/// Converts any text to a valid file name for a folder: characters that the disk refuses become "-". Memory
/// cards refuse more than others, which is tested there; if that is impossible, for example in a missing
/// folder, all doubtful characters are replaced.
QString fileNameFor(const QString &text, const QString &folder);
/// Returns the beginning of a name, at most that many bytes.
QString beginningOfName(QString name, qsizetype bytes);
/// Returns the end of a name, at most that many bytes, for names that get a prefix and must not become too
/// long.
QString endOfName(const QString &name, int bytes);

} // namespace platform
