#pragma once

#include "framework/services/QMProcessing.h"
#include "platform/events/Threads.h"

#include <atomic>

/// Distributes the parts of some work to the cores, and reports the progress to the task. Returns false if
/// the task was cancelled.
template <class Work> bool inParallel(int parts, QMProcessing &task, const Work &work) {
    std::atomic<int> done = 0;
    platform::parallel(parts, [&](int part) {
        if (task.progressTask(double(done) / parts))
            return;
        work(part);
        ++done;
    });
    return !task.cancelled();
}
