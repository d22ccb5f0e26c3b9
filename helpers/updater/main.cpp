/// Puts a new version of the editor in the place of the old one, as soon as that has ended:
///
///     velmora-updater PROCESS PROGRAM NEW restart|end
///
/// PROGRAM and NEW are folders on one volume; NEW may be empty, then nothing is replaced. The helper answers
/// with 0 as soon as a child of it watches the process, and that does the work. At every moment one whole
/// program lies in its place.
#include "platform/base/Log.h"
#include "platform/system/Files.h"
#include "platform/system/Trash.h"
#include "platform/system/UserDefaults.h"

#include <QCoreApplication>
#include <QDir>
#include <QProcess>
#include <poll.h>
#include <unistd.h>

extern "C" { // which the header itself has only since Debian 12.12
#include <sys/pidfd.h>
}

using platform::Result;

static constexpr int MostMilliseconds = 30'000; ///< for the editor's end, which has begun

static bool ends(const platform::OpenFile &process) {
    pollfd waited = {process, POLLIN, 0};
    return poll(&waited, 1, MostMilliseconds) > 0;
}

static bool start(const QString &program) {
    return QProcess::startDetached(program + "/bin/velmora-pro", {}, QDir::homePath());
}

/// A new version that doesn't start gives its place back.
static Result<> install(const QString &program, const QString &newProgram, bool restarts) {
    if (const Result<> exchanged = platform::exchangePaths(newProgram, program); !exchanged)
        return exchanged;
    if (restarts && !start(program)) {
        if (const Result<> exchanged = platform::exchangePaths(newProgram, program); !exchanged)
            return exchanged;
        return platform::Error{"VelmoraUpdater", 1, "The new version does not start."};
    }
    if (const auto moved = platform::moveToTrash(newProgram); !moved)
        qCInfo(platform::logger) << "The next start removes the old version:" << moved.error().text;
    return {};
}

int main(int argc, char **argv) {
    const platform::OpenFile process(argc == 5 ? pidfd_open(atoi(argv[1]), 0) : -1);
    if (process < 0)
        return 1;
    if (const pid_t child = fork(); child != 0)
        return child < 0;
    setsid();

    const QCoreApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    const QString program = arguments[2], newProgram = arguments[3];
    const bool restarts = arguments[4] == "restart";
    if (!ends(process)) {
        qCInfo(platform::logger) << "Timeout";
        return 1;
    }
    const Result<> installed = newProgram.isEmpty() ? Result<>() : install(program, newProgram, restarts);
    if (!installed) {
        auto &defaults = platform::UserDefaults::standard();
        defaults.setValue("QMInstallFailure", installed.error().text);
        (void)defaults.synchronize(); // which is logged if it fails
    }
    if (restarts && (!installed || newProgram.isEmpty()))
        start(program);
}
