#include "platform/system/CrashLog.h"

#include "platform/system/Files.h"

#include <QCoreApplication>
#include <QDir>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace platform;

[[gnu::noinline]] static int callWithoutEnd(int depth) {
    volatile char room[1000] = {char(depth)};
    return depth < 0 ? 0 : callWithoutEnd(depth + 1) + room[0];
}

/// Each in a process of its own, which ends by the signal that it would have without a log.
TEST(CrashLog, TellsHowAProgramCrashed) {
    const struct {
        void (*crash)();
        int signal;
    } cases[] = {{[] { raise(SIGSEGV); }, SIGSEGV},
                 {[] { *static_cast<volatile int *>(nullptr) = 1; }, SIGSEGV},
                 {[] { callWithoutEnd(0); }, SIGSEGV},
                 {[] { abort(); }, SIGABRT}};
    for (const auto &[crash, signal] : cases) {
        const pid_t process = fork();
        if (process == 0) {
            if (startCrashLog())
                crash();
            _exit(0);
        }
        int status = 0;
        waitpid(process, &status, 0);
        EXPECT_EQ(WIFSIGNALED(status) ? WTERMSIG(status) : 0, signal);
        const QFileInfoList logs = QDir(crashLogFolder()).entryInfoList(QDir::Files);
        ASSERT_EQ(logs.size(), 1);
        const QString log = QString::fromUtf8(readFile(logs[0].filePath()).value());
        EXPECT_TRUE(isOfCrash(log)) << log.toStdString();
        EXPECT_TRUE(log.contains(QString("Signal:         %1").arg(signal))) << log.toStdString();
        EXPECT_TRUE(log.contains("test-platform-system")) << log.toStdString();
        QFile::remove(logs[0].filePath());
    }
}
