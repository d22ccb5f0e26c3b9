#pragma once

#include "platform/events/Threads.h"

#include <unistd.h>

/// Forks the process. A fork has only the thread that made it, so the threads for jobs in the background end
/// first: in the new process, the next job would wait for them forever.
inline pid_t forkWithoutThreads() {
    platform::finishBackground(10);
    return fork();
}
