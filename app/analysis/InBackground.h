#pragma once

#include "framework/services/QMTaskController.h"
#include "platform/events/Threads.h"

#include <QPointer>
#include <QScopeGuard>
#include <QWidget>
#include <functional>
#include <optional>

/// Calls `work` in the background, with its progress as a sheet on a window, and then `done` with its result
/// on the main thread. Doesn't call `done` if the task was cancelled or the window has been deleted.
template <class Found>
void inBackground(QWidget *window, const QString &name,
                  const std::function<std::optional<Found>(QMProcessing &task)> &work,
                  const std::function<void(QWidget *window, const Found &found)> &done) {
    const auto task = std::make_shared<QMTaskController>(window);
    task->startTaskWithName(name);
    platform::async([=, window = QPointer(window)] {
        const auto found = [&] {
            const auto ended = qScopeGuard([&] { task->stopTask(); });
            return work(*task);
        }();
        if (found)
            platform::inMainAsync([=] {
                if (window)
                    done(window, *found);
            });
    });
}
