#pragma once

#include <atomic>
#include <memory>
#include <utility>

namespace platform {

/// A value that any thread replaces and one device's thread reads. Reading takes no lock, waits for nobody
/// and frees nothing: what was replaced is freed by a later writer, once the reader has let go of it.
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

    /// The next read sees it.
    void publish(std::unique_ptr<const T> next) {
        delete _next.exchange(next.release());
        // Only now: the reader takes the next value when there is room for the old one.
        delete _old.exchange(nullptr);
    }

    /// Calls the function with the value, and returns what it does. The one reader's; it doesn't read inside
    /// of it.
    template <class F> auto read(F &&function) const {
        if (!_old.load())
            if (const T *next = _next.exchange(nullptr))
                _old.store(std::exchange(_current, next));
        return function(*_current);
    }

    /// Whether the next read will bring another value; until then, the last one stays. The one reader's.
    bool hasNext() const { return !_old.load() && _next.load(); }

private:
    mutable std::atomic<const T *> _next = nullptr; ///< published, and not yet seen by the reader
    mutable std::atomic<const T *> _old = nullptr;  ///< what the reader has let go of
    mutable const T *_current;                      ///< the reader's
};

} // namespace platform
