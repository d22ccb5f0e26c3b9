#pragma once

#include <array>
#include <atomic>

namespace platform {

/// A value that one thread, possibly a device's, sets again and again, and that one other thread reads now
/// and then. Neither waits. The value is copied, which must not allocate memory.
template <class T> class Latest {
public:
    void set(const T &value) {
        _values[_written] = value;
        _written = _between.exchange(_written | New) & ~New;
    }

    /// Returns the value that was set last. Only the reader may call this.
    const T &get() const {
        if (_between.load() & New)
            _read = _between.exchange(_read) & ~New;
        return _values[_read];
    }

private:
    static constexpr unsigned New = 4;

    std::array<T, 3> _values = {};
    unsigned _written = 0; ///< index of the writer's copy, which no other thread touches
    mutable unsigned _read = 1;
    mutable std::atomic<unsigned> _between = 2;
};

} // namespace platform
