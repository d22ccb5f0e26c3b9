#pragma once

#include <array>
#include <atomic>

namespace platform {

/// What one thread, which may be a device's, sets again and again, and one other looks at now and then.
/// Neither waits. The value is copied, and copying it must not allocate.
template <class T> class Latest {
public:
    void set(const T &value) {
        _values[_written] = value;
        _written = _between.exchange(_written | New) & ~New;
    }

    /// The last one that was set. The reader's.
    const T &get() const {
        if (_between.load() & New)
            _read = _between.exchange(_read) & ~New;
        return _values[_read];
    }

private:
    static constexpr unsigned New = 4;

    std::array<T, 3> _values = {};
    unsigned _written = 0; ///< the writer's place, which nobody else touches
    mutable unsigned _read = 1;
    mutable std::atomic<unsigned> _between = 2;
};

} // namespace platform
