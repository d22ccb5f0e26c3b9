#include "app/document/QMReadingQueue.h"

#include "framework/services/QMTaskController.h"
#include "platform/system/Machine.h"
#include "platform/system/Volumes.h"

#include <QScopeGuard>
#include <algorithm>
#include <functional>
#include <ranges>

using namespace std::chrono_literals;

static constexpr qint64 ShownAfter = 500; // milliseconds
static constexpr int MostShown = 10;

QMReadingQueue &QMReadingQueue::shared() {
    static QMReadingQueue queue;
    return queue;
}

QMReadingQueue::QMReadingQueue() {
    _timer.setInterval(50ms);
    _timer.callOnTimeout([this] { lookAtWaiting(); });
}

void QMReadingQueue::add(const QString &path, const std::shared_ptr<QMTaskController> &task,
                         const platform::Job &read, const platform::Job &cancelled) {
    if (_waiting.empty() && _running == 0)
        _most = platform::isRemovable(path) ? 1 : platform::physicalCores();
    _waiting.push_back({task, read, cancelled, {}});
    _waiting.back().since.start();
    _timer.start();
    startNext();
}

void QMReadingQueue::startNext() {
    while (!_waiting.empty() && _running < _most) {
        const Waiting next = std::move(_waiting.front());
        _waiting.pop_front();
        ++_running;
        if (next.isShown)
            next.task->stopIndeterminate();
        platform::async([this, read = next.read] {
            const auto ended = qScopeGuard([this] {
                platform::inMainAsync([this] {
                    --_running;
                    startNext();
                });
            });
            read();
        });
    }
    if (_waiting.empty())
        _timer.stop();
}

/// Drops cancelled files, and shows the tasks of files that have been waiting for a while.
void QMReadingQueue::lookAtWaiting() {
    const auto isCancelled = [](const Waiting &each) { return each.task->cancelled(); };
    const auto rest = std::ranges::stable_partition(_waiting, std::not_fn(isCancelled)).begin();
    const std::vector<Waiting> cancelled(std::make_move_iterator(rest),
                                         std::make_move_iterator(_waiting.end()));
    _waiting.erase(rest, _waiting.end());
    for (Waiting &next : _waiting | std::views::take(MostShown)) {
        if (next.isShown || next.since.elapsed() < ShownAfter)
            continue;
        next.task->startIndeterminate();
        next.isShown = true;
    }
    for (const Waiting &each : cancelled)
        each.cancelled();
}
