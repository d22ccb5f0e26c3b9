#pragma once

#include "tests/support/Fork.h"

#include <QFile>
#include <QString>
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/wait.h>
#include <unistd.h>

/// Runs a function in a process with mounts of its own, which no other process sees, and which disappear
/// afterwards. On machines where only root may do this, the test is skipped.
template <class F> void withOwnMounts(const F &function) {
    constexpr int NotAllowed = 77;
    const pid_t child = forkWithoutThreads();
    if (child == 0) {
        const QByteArray user = QByteArray::number(getuid()), group = QByteArray::number(getgid());
        const auto write = [](const char *path, const QByteArray &text) {
            QFile file(path);
            return file.open(QFile::WriteOnly | QFile::Unbuffered) && file.write(text) == text.size();
        };
        const bool isRoot = getuid() == 0;
        if (unshare(isRoot ? CLONE_NEWNS : CLONE_NEWNS | CLONE_NEWUSER) != 0)
            _exit(NotAllowed);
        EXPECT_TRUE(isRoot || (write("/proc/self/uid_map", user + " " + user + " 1") &&
                               write("/proc/self/setgroups", "deny") &&
                               write("/proc/self/gid_map", group + " " + group + " 1")));
        EXPECT_EQ(mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr), 0) << strerror(errno);
        if (!testing::Test::HasFailure())
            function();
        fflush(stdout);
        _exit(testing::Test::HasFailure());
    }
    int status = -1;
    waitpid(child, &status, 0);
    if (WIFEXITED(status) && WEXITSTATUS(status) == NotAllowed)
        GTEST_SKIP() << "There can be no mounts of its own here.";
    EXPECT_EQ(status, 0);
}

/// Mounts an empty disk at a path, which may exist.
inline void mountDisk(const QString &path, const char *options = "mode=0755") {
    mkdir(QFile::encodeName(path), 0755);
    ASSERT_EQ(mount("test", QFile::encodeName(path), "tmpfs", 0, options), 0) << strerror(errno);
}
