#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <vector>

namespace platform {

/// The common part of FrameRing and ByteRing: the fill level, and waiting for the other side.
///
/// One thread writes and one reads. Neither ever locks, and only the functions with "Waiting" in their names
/// wait: the others are for a device's thread. A closed ring accepts nothing more, still gives out what it
/// holds, and nobody waits for it until it is reopened.
class Ring {
public:
    int64_t capacity() const { return _capacity; }
    /// Returns how much can be read. The value is exact for the reader and the writer, and close to exact for
    /// other threads.
    int64_t count() const;
    int64_t room() const { return _capacity - count(); }

    void close();
    bool isClosed() const { return _closed.load(std::memory_order_acquire); }
    /// Returns true when the ring is closed and all of it has been read.
    bool atEnd() const { return isClosed() && count() == 0; }
    /// Empties the ring and opens it again. Call it only while nobody reads or writes.
    void reopen();
    /// Both discard data that hasn't been read: the next items, or all. Only the reader may call them.
    void drop(int64_t length) { finishReading(std::min(length, count())); }
    void flush() { drop(capacity()); }

protected:
    explicit Ring(int64_t capacity) : _capacity(capacity) {}

    struct Stretch {
        int64_t position, length;
    };
    Stretch writable(int64_t most) const;
    Stretch readable(int64_t most) const;
    void finishWriting(int64_t length);
    void finishReading(int64_t length);

    /// Copy between other memory and a stretch of the ring, which may wrap around at its end.
    template <class Item> static void copyIn(std::vector<Item> &ring, Stretch stretch, const Item *from) {
        const int64_t first = std::min(stretch.length, int64_t(ring.size()) - stretch.position);
        std::copy_n(from, first, ring.data() + stretch.position);
        std::copy_n(from + first, stretch.length - first, ring.data());
    }
    template <class Item> static void copyOut(const std::vector<Item> &ring, Stretch stretch, Item *to) {
        const int64_t first = std::min(stretch.length, int64_t(ring.size()) - stretch.position);
        std::copy_n(ring.data() + stretch.position, first, to);
        std::copy_n(ring.data(), stretch.length - first, to + first);
    }

    /// Repeats a step until it has moved the whole length, or the ring is closed.
    template <class Step> int64_t moveAll(int64_t length, Step step);

private:
    void signal();

    const int64_t _capacity;
    std::atomic<int64_t> _written = 0;
    std::atomic<int64_t> _read = 0;
    std::atomic<bool> _closed = false;
    std::atomic<uint32_t> _changes = 0; // a counter on which waiting threads sleep
};

template <class Step> int64_t Ring::moveAll(int64_t length, Step step) {
    int64_t done = 0;
    while (true) {
        const uint32_t seen = _changes.load(std::memory_order_acquire);
        const bool closed = isClosed();
        done += step(done);
        if (done == length || closed)
            return done;
        _changes.wait(seen, std::memory_order_acquire);
    }
}

} // namespace platform
