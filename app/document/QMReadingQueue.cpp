#include "app/document/QMReadingQueue.h"

#include "framework/services/QMTaskController.h"
#include "platform/system/Machine.h"

#include <QScopeGuard>

using namespace std::chrono_literals;

static constexpr qint64 ShownAfter = 500; // milliseconds

QMReadingQueue &QMReadingQueue::shared() {
    static QMReadingQueue queue;
    return queue;
}

QMReadingQueue::QMReadingQueue() {
    _timer.setInterval(50ms);
    _timer.callOnTimeout([this] { lookAtWaiting(); });
}

void QMReadingQueue::add(const std::shared_ptr<QMTaskController> &task, const platform::Job &read,
                         const platform::Job &cancelled) {
    _waiting.push_back({task, read, cancelled, {}});
    _waiting.back().since.start();
    _timer.start();
    startNext();
}

void QMReadingQueue::startNext() {
    while (!_waiting.empty() && _running < platform::physicalCores()) {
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

/// Drops what was cancelled, and shows what waits so long that the user wonders.
void QMReadingQueue::lookAtWaiting() {
    std::deque<Waiting> cancelled;
    for (auto waiting = _waiting.begin(); waiting != _waiting.end();) {
        if (waiting->task->cancelled()) {
            cancelled.push_back(std::move(*waiting));
            waiting = _waiting.erase(waiting);
            continue;
        }
        if (!waiting->isShown && waiting->since.elapsed() > ShownAfter) {
            waiting->task->startIndeterminate();
            waiting->isShown = true;
        }
        ++waiting;
    }
    for (const Waiting &each : cancelled)
        each.cancelled();
}
