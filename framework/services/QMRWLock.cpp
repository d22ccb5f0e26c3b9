#include "framework/services/QMRWLock.h"

#include "platform/events/Threads.h"

#include <algorithm>
#include <vector>

/// What this thread has access to, as often as it asked for it.
static thread_local std::vector<const QMRWLock *> held;

static bool isHeld(const QMRWLock *lock) { return std::ranges::find(held, lock) != held.end(); }

static void hold(const QMRWLock *lock) {
    held.push_back(lock);
    ++platform::heldLocks();
}

static void letGo(const QMRWLock *lock) {
    const auto last = std::find(held.rbegin(), held.rend(), lock);
    Q_ASSERT(last != held.rend());
    held.erase(std::next(last).base());
    --platform::heldLocks();
}

void QMRWLock::readAccess() {
    // A reader inside another must not wait for a writer that waits for the outer one.
    if (!isHeld(this)) {
        std::unique_lock lock(_mutex);
        _free.wait(lock, [this] { return !_writing && _waitingWriters == 0; });
        ++_readers;
    }
    hold(this);
}

void QMRWLock::releaseReadAccess() {
    letGo(this);
    if (isHeld(this))
        return;
    const std::lock_guard lock(_mutex);
    --_readers;
    _free.notify_all();
}

void QMRWLock::writeAccess() {
    Q_ASSERT_X(!isHeld(this), "writeAccess", "this thread would wait for itself");
    {
        std::unique_lock lock(_mutex);
        ++_waitingWriters;
        _free.wait(lock, [this] { return !_writing && _readers == 0; });
        --_waitingWriters;
        _writing = true;
    }
    hold(this);
}

void QMRWLock::releaseWriteAccess() {
    letGo(this);
    const std::lock_guard lock(_mutex);
    _writing = false;
    _free.notify_all();
}
