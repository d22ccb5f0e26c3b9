#pragma once

#include "tests/support/Fork.h"

#include <csignal>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

/// Runs a function in another process until it calls beKilled().
template <class F> void untilKilled(const F &work) {
    const pid_t child = forkWithoutThreads();
    if (child == 0) {
        work();
        _exit(1);
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(WTERMSIG(status), SIGKILL);
}

inline void beKilled() { raise(testing::Test::HasFailure() ? SIGABRT : SIGKILL); }
