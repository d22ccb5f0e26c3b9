#pragma once

#include "framework/services/QMTaskController.h"
#include "platform/events/Threads.h"

#include <QPointer>
#include <QScopeGuard>
#include <QWidget>
#include <functional>
#include <optional>

/// Works something out in the background, with progress as a sheet on a window, and hands it over on the main
/// thread: not when the task was cancelled, nor when the window is gone.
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
