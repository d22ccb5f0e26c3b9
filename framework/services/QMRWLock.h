#pragma once

#include <condition_variable>
#include <mutex>

/// Many readers at once, or one writer. Whoever has it may read again inside, but not write. Nobody holds it
/// while waiting for the main thread.
class QMRWLock {
public:
    void readAccess();
    void releaseReadAccess();
    void writeAccess();
    void releaseWriteAccess();

    class Reading;
    class Writing;

private:
    std::mutex _mutex; ///< guards what follows
    std::condition_variable _free;
    int _readers = 0; ///< threads
    int _waitingWriters = 0;
    bool _writing = false;
};

/// Access for as long as it lives.
class QMRWLock::Reading {
public:
    explicit Reading(QMRWLock &lock) : _lock(lock) { _lock.readAccess(); }
    ~Reading() { _lock.releaseReadAccess(); }
    Reading(const Reading &) = delete;
    Reading &operator=(const Reading &) = delete;

private:
    QMRWLock &_lock;
};

class QMRWLock::Writing {
public:
    explicit Writing(QMRWLock &lock) : _lock(lock) { _lock.writeAccess(); }
    ~Writing() { _lock.releaseWriteAccess(); }
    Writing(const Writing &) = delete;
    Writing &operator=(const Writing &) = delete;

private:
    QMRWLock &_lock;
};
