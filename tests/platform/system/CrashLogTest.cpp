#include "platform/system/CrashLog.h"

#include "platform/events/Threads.h"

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

/// Returns the signal that ends a crashing process. The log must not change it.
static int signalOf(void (*crash)()) {
    const pid_t process = fork();
    if (process == 0) {
        if (startCrashLog())
            crash();
        _exit(0);
    }
    int status = 0;
    waitpid(process, &status, 0);
    return WIFSIGNALED(status) ? WTERMSIG(status) : 0;
}

static QFileInfoList logs() { return QDir(crashLogFolder()).entryInfoList(QDir::Files); }

TEST(CrashLog, TellsHowAProgramCrashed) {
    const struct {
        void (*crash)();
        int signal;
    } cases[] = {{[] { raise(SIGSEGV); }, SIGSEGV},
                 {[] { *static_cast<volatile int *>(nullptr) = 1; }, SIGSEGV},
                 {[] { callWithoutEnd(0); }, SIGSEGV},
                 {[] {
                      async([] { callWithoutEnd(0); });
                      pause();
                  },
                  SIGSEGV},
                 {[] { abort(); }, SIGABRT}};
    for (const auto &[crash, signal] : cases) {
        EXPECT_EQ(signalOf(crash), signal);
        ASSERT_EQ(logs().size(), 1);
        const QString path = logs()[0].filePath(), log = QString::fromUtf8(readCrashLog(path));
        EXPECT_TRUE(log.contains(QString("Signal:         %1").arg(signal))) << log.toStdString();
        EXPECT_TRUE(log.contains("test-platform-system")) << log.toStdString();
        QFile::remove(path);
    }
}

TEST(CrashLog, KeepsOnlyWhatTellsOfACrash) {
    EXPECT_EQ(signalOf([] { abort(); }), SIGABRT);
    EXPECT_EQ(signalOf([] { raise(SIGKILL); }), SIGKILL);
    ASSERT_EQ(logs().size(), 2);
    EXPECT_EQ(readCrashLog(logs()[1].filePath()), "");
    // The next start removes the empty log, but leaves one of its own, since it doesn't end in order either.
    EXPECT_EQ(signalOf([] {}), 0);
    ASSERT_EQ(logs().size(), 2);
    EXPECT_NE(readCrashLog(logs()[0].filePath()), "");
}
