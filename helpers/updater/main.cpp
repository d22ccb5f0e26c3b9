/// Replaces the editor by a new version when it has ended:
///
///     velmora-updater PROCESS PROGRAM NEW restart|end
///
/// PROGRAM and NEW are folders on one volume. If NEW is empty, nothing is replaced. The helper returns 0 as
/// soon as a child process watches the editor, and this child does the work. There is a complete program in
/// PROGRAM at any time.
#include "platform/base/Log.h"
#include "platform/system/Files.h"
#include "platform/system/Trash.h"
#include "platform/system/UserDefaults.h"

#include <QCoreApplication>
#include <QDir>
#include <QProcess>
#include <poll.h>
#include <unistd.h>

extern "C" { // missing in the header before Debian 12.12
#include <sys/pidfd.h>
}

using platform::Result;

/// The time for the editor to end, which it has begun to do.
static constexpr int MostMilliseconds = 30'000;

static bool ends(const platform::OpenFile &process) {
    pollfd waited = {process, POLLIN, 0};
    return poll(&waited, 1, MostMilliseconds) > 0;
}

static bool start(const QString &program) {
    return QProcess::startDetached(program + "/bin/velmora-pro", {}, QDir::homePath());
}

/// If the new version doesn't start, the old one is restored.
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
        (void)defaults.synchronize(); // a failure is logged there
    }
    if (restarts && (!installed || newProgram.isEmpty()))
        start(program);
}
