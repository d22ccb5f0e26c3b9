#pragma once

#include "framework/services/QMProcessing.h"
#include "platform/events/Threads.h"

#include <atomic>

/// Shares the parts of a work among the cores, and tells the task how many are done. No: it was cancelled.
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
