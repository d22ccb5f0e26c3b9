#pragma once

#include "platform/base/Result.h"
#include "platform/system/Files.h"

#include <QCoreApplication>
#include <QTemporaryDir>
#include <memory>

/// The folder of the program that runs, if updates look after it: empty for one that came from a package
/// manager or from a build.
QString updatedProgram();

/// A downloaded version of the program, in a private folder beside the one that it will replace. The folder
/// goes with this object.
class NewVersion {
    Q_DECLARE_TR_FUNCTIONS(NewVersion)
public:
    /// Whether this user may put another version in the place of a program, and the volume can do so at once.
    static bool canReplace(const QString &program);
    static platform::Result<std::shared_ptr<NewVersion>> makeBeside(const QString &program);

    /// Removes what ended or killed programs left there.
    static void removeLeft(const QString &program);

    /// Exists, and is to be written.
    QString archive() const { return _folder.filePath(ArchiveName); }
    void setSignature(const QByteArray &signature) { _signature = signature; }

    /// Unpacks the archive anew and answers where the program lies. Nothing of it is used before the
    /// signature has been found good. Then it must be of that version, keep to its folder, and be able to run
    /// here. May be called in the background.
    platform::Result<QString> unpack(const QByteArray &publicKey, const QString &version) const;

    /// Leaves the folder to whoever installs it.
    void leave() { _folder.setAutoRemove(false); }

private:
    static constexpr const char *ArchiveName = "archive.tar.gz";

    explicit NewVersion(const QString &nameTemplate) : _folder(nameTemplate) {}
    platform::Result<> checkUnpacked(const QString &program, const QString &version) const;

    QTemporaryDir _folder;
    platform::OpenFile _lock; ///< of the archive: tells that somebody needs the folder
    QByteArray _signature;
};
