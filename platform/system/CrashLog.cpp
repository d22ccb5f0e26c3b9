#include "platform/system/CrashLog.h"

#include "platform/base/Errors.h"
#include "platform/events/CrashStack.h"
#include "platform/system/Files.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QStandardPaths>
#include <QSysInfo>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <execinfo.h>
#include <optional>
#include <unistd.h>

namespace platform {

namespace {

constexpr const char *FirstWord = "Signal:         ";
constexpr int MostCalls = 200;

// Data for the signal handler, prepared in advance.
OpenFile logFile;
QByteArray logPath;

void append(const char *text) { (void)!::write(logFile, text, strlen(text)); }

void writeNumber(uintptr_t number, unsigned base) {
    char digits[24] = {};
    char *first = digits + sizeof digits - 1;
    do
        *--first = "0123456789abcdef"[number % base];
    while (number /= base);
    append(first);
}

/// Writes the log without functions that lock or allocate memory, in which the crash may have happened.
/// Afterwards the system repeats the instruction, and ends the program.
void writeCrash(int signal, siginfo_t *info, void *) {
    append(FirstWord);
    writeNumber(unsigned(signal), 10);
    if (info->si_code > 0) { // the signal comes from the system, which knows the address
        append(" at 0x");
        writeNumber(reinterpret_cast<uintptr_t>(info->si_addr), 16);
    }
    append("\n\n");
    void *calls[MostCalls];
    backtrace_symbols_fd(calls, backtrace(calls, MostCalls), logFile);
    fsync(logFile);
    raise(signal);
}

void removeLog() { unlink(logPath); }

} // namespace

QString crashLogFolder() {
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/VelmoraPro3/Crashes";
}

static QString aboutProgram() {
    return QString("Process:        %1 [%2]\nVersion:        %3\n"
                   "System:         %4, Linux %5\nStarted:        %6\n")
        .arg(QCoreApplication::applicationName())
        .arg(QCoreApplication::applicationPid())
        .arg(QCoreApplication::applicationVersion(), QSysInfo::prettyProductName(), QSysInfo::kernelVersion(),
             QDateTime::currentDateTime().toString(Qt::ISODate));
}

/// Returns no value if the program is still running.
static std::optional<QByteArray> logOfEndedProgram(const QString &path) {
    const OpenFile lock = lockFile(path, IfFree);
    return lock < 0 ? std::nullopt : std::optional(readFile(path).value_or(QByteArray()));
}

static void removeLogsWithoutCrash() {
    for (const QFileInfo &file : QDir(crashLogFolder()).entryInfoList({"*.crash"}, QDir::Files))
        if (const auto log = logOfEndedProgram(file.filePath()); log && !log->contains(FirstWord))
            QFile::remove(file.filePath());
}

Result<> startCrashLog() {
    const QString path = crashLogFolder() + '/' + QCoreApplication::applicationName() +
                         QDateTime::currentDateTime().toString("-yyyyMMdd-HHmmss-zzz") + ".crash";
    if (const Result<> made = createPrivateFolder(crashLogFolder()); !made)
        return made;
    removeLogsWithoutCrash();
    QFile file(path);
    if (!file.open(QFile::WriteOnly) || file.write(aboutProgram().toUtf8()) < 0 || !file.flush())
        return errorWithText(file.errorString());
    logPath = QFile::encodeName(path);
    logFile = lockFile(path, IfFree);
    if (logFile < 0)
        return errorWithText("Files can't be locked in " + crashLogFolder());
    lseek(logFile, 0, SEEK_END);
    std::atexit(removeLog);

    void *call = nullptr;
    backtrace(&call, 1); // the first call allocates memory
    static const CrashStack ofThisThread;
    struct sigaction action = {};
    action.sa_sigaction = writeCrash;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_RESETHAND | SA_NODEFER;
    for (const int signal : {SIGSEGV, SIGBUS, SIGILL, SIGFPE, SIGABRT})
        sigaction(signal, &action, nullptr);
    return {};
}

QByteArray readCrashLog(const QString &path) {
    const auto log = logOfEndedProgram(path);
    return log && log->contains(FirstWord) ? *log : QByteArray();
}

} // namespace platform
