#pragma once

#include "platform/base/Result.h"
#include "platform/system/Files.h"

#include <QCoreApplication>
#include <QTemporaryDir>
#include <memory>

/// Returns the folder of the running program if it can be updated. It is empty if the program comes from a
/// package manager or was built here.
QString updatedProgram();

/// A downloaded version of the program. It is in a private folder beside the program that it will replace.
/// The folder is deleted together with this object.
class NewVersion {
    Q_DECLARE_TR_FUNCTIONS(NewVersion)
public:
    /// Returns whether this user is allowed to replace the program, and the volume supports exchanging it in
    /// one step.
    static bool canReplace(const QString &program);
    static platform::Result<std::shared_ptr<NewVersion>> makeBeside(const QString &program);

    /// Removes folders that earlier programs have left behind.
    static void removeLeft(const QString &program);

    /// Returns the path of the archive. The file exists and is still empty.
    QString archive() const { return _folder.filePath(ArchiveName); }
    void setSignature(const QByteArray &signature) { _signature = signature; }

    /// Unpacks the archive and returns the path of the program. The archive isn't opened until its signature
    /// has been verified. The program must have the given version, must not have links to other folders, and
    /// must run on this machine. Can be called in the background.
    platform::Result<QString> unpack(const QByteArray &publicKey, const QString &version) const;

    /// Keeps the folder, which is now needed by the program that installs the new version.
    void leave() { _folder.setAutoRemove(false); }

private:
    static constexpr const char *ArchiveName = "archive.tar.gz";

    explicit NewVersion(const QString &nameTemplate) : _folder(nameTemplate) {}
    platform::Result<> checkUnpacked(const QString &program, const QString &version) const;

    QTemporaryDir _folder;
    platform::OpenFile _lock; ///< a lock on the archive, which shows others that the folder is in use
    QByteArray _signature;
};
