#pragma once

#include <atomic>
#include <memory>
#include <utility>

namespace platform {

/// A value that any thread can replace and that one device's thread reads. Reading never locks, waits or
/// frees memory: a later writer frees a replaced value once the reader has released it.
template <class T> class Published {
public:
    explicit Published(std::unique_ptr<const T> first) : _current(first.release()) {}

    ~Published() {
        delete _next.load();
        delete _old.load();
        delete _current;
    }

    Published(const Published &) = delete;
    Published &operator=(const Published &) = delete;

    /// Replaces the value from the next read on.
    void publish(std::unique_ptr<const T> next) {
        delete _next.exchange(next.release());
        // This comes last, because the reader takes the next value only when there is room for the old one.
        delete _old.exchange(nullptr);
    }

    /// Calls a function with the value, and returns its result. Only the reader's thread may call this, and
    /// not from inside the function.
    template <class F> auto read(F &&function) const {
        if (!_old.load())
            if (const T *next = _next.exchange(nullptr))
                _old.store(std::exchange(_current, next));
        return function(*_current);
    }

    /// Returns whether the next read will bring another value. Until then the last one stays valid. Only the
    /// reader's thread may call this.
    bool hasNext() const { return !_old.load() && _next.load(); }

private:
    mutable std::atomic<const T *> _next = nullptr; ///< published, but not yet taken by the reader
    mutable std::atomic<const T *> _old = nullptr;  ///< released by the reader, to be freed by a writer
    mutable const T *_current;                      ///< used by the reader alone
};

} // namespace platform
