#include "app/updates/NewVersion.h"

#include "app/updates/Signature.h"
#include "platform/base/Errors.h"
#include "platform/system/ChildTool.h"

#include <QDeadlineTimer>
#include <QDir>
#include <QDirIterator>
#include <unistd.h>

using platform::ChildTool;
using platform::Result;

static constexpr int SecondsToStart = 20;

/// Returns the path of a folder for an update, which is beside the program.
static QString namesBeside(const QString &program, const char *ending) {
    const QFileInfo info(program);
    return info.path() + "/." + info.fileName() + "-update-" + ending;
}

/// Returns the version of a program. Programs that can be updated have it in a file.
static QString versionOf(const QString &program) {
    return QString::fromUtf8(platform::readFile(program + "/version").value_or(QByteArray())).trimmed();
}

QString updatedProgram() {
    const QString program = QDir::cleanPath(QCoreApplication::applicationDirPath() + "/..");
    return versionOf(program).isEmpty() ? QString() : program;
}

bool NewVersion::canReplace(const QString &program) {
    if (program.isEmpty() || access(platform::systemPath(program), W_OK) != 0)
        return false;
    const QTemporaryDir trial(namesBeside(program, "XXXXXX"));
    const QString a = trial.filePath("a"), b = trial.filePath("b");
    return trial.isValid() && QDir().mkdir(a) && QDir().mkdir(b) && platform::exchangePaths(a, b);
}

Result<std::shared_ptr<NewVersion>> NewVersion::makeBeside(const QString &program) {
    const std::shared_ptr<NewVersion> made(new NewVersion(namesBeside(program, "XXXXXX")));
    if (!made->_folder.isValid())
        return platform::errorWithText(made->_folder.errorString());
    if (const Result<> written = platform::writeFile(made->archive(), {}); !written)
        return written.error();
    made->_lock = platform::lockFile(made->archive(), platform::IfFree);
    return made;
}

void NewVersion::removeLeft(const QString &program) {
    static const QString Doomed = "-gone";
    const QFileInfo names(namesBeside(program, "*"));
    for (const QFileInfo &info :
         QDir(names.path()).entryInfoList({names.fileName()}, QDir::Dirs | QDir::Hidden | QDir::NoSymLinks)) {
        const QString folder = info.filePath();
        const bool isLeft =
            folder.endsWith(Doomed) || platform::lockFile(folder + '/' + ArchiveName, platform::IfFree) >= 0;
        // Another program may be about to install the version. Because of the renaming, it finds either
        // everything or nothing.
        if (isLeft && QDir().rename(folder, folder + Doomed))
            platform::removeFolder(folder + Doomed);
    }
}

/// Runs a program until the deadline, and returns its output.
static Result<QString> wordsOf(const QString &program, const QStringList &arguments,
                               QDeadlineTimer deadline) {
    const Result<QString> found = ChildTool::find(program);
    if (!found)
        return found.error();
    const auto tool = ChildTool::start(*found, arguments, ChildTool::Output::Words,
                                       [deadline] { return deadline.hasExpired(); });
    if (!tool)
        return tool.error();
    const Result<> finished = (*tool)->finish();
    const QString words = (*tool)->words().trimmed();
    if (words.contains("No space left on device"))
        return platform::errorWithCode(ENOSPC);
    if (!finished) // the first line is the reason
        return platform::errorWithText(words.isEmpty() ? finished.error().text : words.section('\n', 0, 0));
    return words;
}

static bool hasLinksOutside(const QString &folder) {
    const QString inside = QFileInfo(folder).canonicalFilePath() + '/';
    QDirIterator entries(folder, QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot,
                         QDirIterator::Subdirectories);
    while (entries.hasNext())
        if (const QFileInfo entry(entries.next());
            entry.isSymLink() && !entry.canonicalFilePath().startsWith(inside))
            return true;
    return false;
}

Result<QString> NewVersion::unpack(const QByteArray &publicKey, const QString &version) const {
    if (!isSignedBy(publicKey, archive(), _signature))
        return platform::errorWithText(
            tr("The new version does not come from the makers of Velmora Pro, or was "
               "damaged on its way."));
    const QString place = _folder.filePath("unpacked");
    platform::removeFolder(place);
    if (const Result<> made = platform::createPrivateFolder(place); !made)
        return made.error();
    const auto unpacked =
        wordsOf("tar", {"-xzf", archive(), "-C", place, "--no-same-owner"}, QDeadlineTimer::Forever);
    if (!unpacked)
        return unpacked.error();

    // The old program will be moved here, and then to the Trash under this name.
    const QString program = place + "/Velmora Pro";
    const QStringList entries =
        QDir(place).entryList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot);
    if (entries.size() == 1)
        QDir(place).rename(entries.front(), "Velmora Pro");
    if (const Result<> checked = checkUnpacked(program, version); !checked)
        return checked.error();
    return program;
}

Result<> NewVersion::checkUnpacked(const QString &program, const QString &version) const {
    if (versionOf(program) != version || hasLinksOutside(program))
        return platform::errorWithText(tr("The server sent something else than version %1.").arg(version));
    const auto words =
        wordsOf(program + "/bin/velmora-pro", {"--version"}, QDeadlineTimer(SecondsToStart * 1000));
    if (!words || *words != version)
        return platform::errorWithText(tr("Version %1 does not run on this computer.").arg(version) + '\n' +
                                       (words ? *words : words.error().text));
    return {};
}
