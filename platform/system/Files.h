#pragma once

#include "platform/base/Result.h"

#include <QByteArray>
#include <QString>
#include <functional>

namespace platform {

/// A path as the system's calls take it. In old names there are letters that are not UTF-8, and a QString has
/// replacement characters for them: a file that looks like that is found all the same.
QByteArray systemPath(const QString &path);

/// An open file of the system, closed at the end of its life. Negative: none.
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

/// Returns where the file or folder lies that a path leads to, or would lie. Strangers' links in shared
/// folders fail.
Result<QString> followedPath(const QString &path);

/// Locks a file for as long as the answer lives, against all who lock it in this way. Programs lock the files
/// that they will remove, so others can tell them from those that a killed program left. Anybody may go on
/// reading and writing them. Negative: the file is locked or gone, or lies where others can't hear of locks.
OpenFile lockFile(const QString &path, Locking when);

/// Creates an empty file that only its owner can read and write. Asks for further paths as long as something
/// has that name already, be it a link, and answers the one that it took.
Result<QString> createPrivateFile(const std::function<QString()> &nextPath);

/// Makes a folder, and what lies above it, that only its owner can look into. One that exists will do.
Result<> createPrivateFolder(const QString &path);

/// The same where others may have put something under that name: fails unless it is a folder of the user's
/// own.
Result<> createPrivateFolderAmongOthers(const QString &path);

/// Gives a file what another one has: permissions, owner and tags, as far as the user may.
void copyPermissions(const QString &from, const QString &to);

/// Moves a file on its volume to where nothing is yet: fails with EEXIST otherwise.
Result<> moveToFreePath(const QString &from, const QString &to);

/// Puts two files or folders of a volume in each other's place, at once. Not all file systems can.
Result<> exchangePaths(const QString &a, const QString &b);

Result<QByteArray> readFile(const QString &path); ///< pipes and devices are no files

/// Puts new content in the place of a file's old one, as FileReplacement does.
Result<> writeFile(const QString &path, QByteArrayView content);

/// New content for a file, big or small, in a file of its own beside it, where any program may write it. The
/// old file stays as it is until commit, and whenever something fails; what was not committed is removed,
/// after a kill by removeUnfinished.
class FileReplacement {
public:
    /// The target may exist or not, but only as a file. It keeps its permissions, owner and tags. A link
    /// stays one: its target gets the new content, even if missing. Strangers' links in shared folders fail.
    static Result<FileReplacement> begin(const QString &target);
    /// For a new file in a folder whose place is found when it is complete: whoever moves it there commits
    /// nothing.
    static Result<FileReplacement> beginIn(const QString &folder, const QString &name);
    FileReplacement(FileReplacement &&) = default;
    ~FileReplacement();

    /// Exists, and is empty at first. Ends like the target's name.
    const QString &path() const { return _path; }
    /// For several files that are to appear together: whoever makes it moves it away when it is complete.
    QString folder() const;

    /// Makes sure that all is on the disk, then lets it take the target's place.
    Result<> commit();

private:
    static Result<FileReplacement> begin(const QByteArray &target, mode_t mode);
    FileReplacement(const QByteArray &target, const QString &path, const QString &note, OpenFile lock) :
        _target(target), _path(path), _note(note), _lock(std::move(lock)) {}

    QByteArray _target;
    QString _path;
    QString _note;  ///< what the next start finds the new content by, if this program is killed
    OpenFile _lock; ///< tells that the new content is still being written
};

/// For the start of the program: removes the new contents that killed ones left, wherever they lie.
void removeUnfinished();

/// Makes any text the name of a file in a folder: "-" stands for what its disk refuses. Memory cards refuse
/// more than others, so that is tried out; where it can't be, as in a missing folder, all of it goes.
QString fileNameFor(const QString &text, const QString &folder);
/// The beginning of a name, at most so many bytes of it.
QString beginningOfName(QString name, qsizetype bytes);
/// The end of a name, at most so many bytes of it: names with something put before them must not get too
/// long.
QString endOfName(const QString &name, int bytes);

} // namespace platform
