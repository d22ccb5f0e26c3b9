#include "platform/audio/Ring.h"

namespace platform {

void Ring::signal() {
    _changes.fetch_add(1, std::memory_order_release);
    _changes.notify_all(); // costs a system call only while somebody waits
}

int64_t Ring::count() const {
    const int64_t read = _read.load(std::memory_order_acquire);
    return std::min(_written.load(std::memory_order_acquire) - read, _capacity);
}

void Ring::close() {
    _closed.store(true, std::memory_order_release);
    signal();
}

void Ring::reopen() {
    _read.store(_written.load(std::memory_order_relaxed), std::memory_order_relaxed);
    _closed.store(false, std::memory_order_release);
}

Ring::Stretch Ring::writable(int64_t most) const {
    const int64_t length = isClosed() ? 0 : std::min(most, room());
    return {_written.load(std::memory_order_relaxed) % _capacity, length};
}

Ring::Stretch Ring::readable(int64_t most) const {
    return {_read.load(std::memory_order_relaxed) % _capacity, std::min(most, count())};
}

void Ring::finishWriting(int64_t length) {
    if (length == 0)
        return; // a signal would wake another thread that has just found nothing to do
    _written.store(_written.load(std::memory_order_relaxed) + length, std::memory_order_release);
    signal();
}

void Ring::finishReading(int64_t length) {
    if (length == 0)
        return;
    _read.store(_read.load(std::memory_order_relaxed) + length, std::memory_order_release);
    signal();
}

} // namespace platform
