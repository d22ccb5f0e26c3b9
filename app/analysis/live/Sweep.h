#pragma once

#include <algorithm>
#include <optional>
#include <vector>

/// The columns of a chart that is written from the left edge to the right, and then from the left again over
/// the oldest columns.
template <class Column> class Sweep {
public:
    size_t count() const { return _columns.size(); }
    size_t next() const { return _next; } ///< the index of the column that is written next
    const std::optional<Column> &operator[](size_t index) const { return _columns[index]; }

    void add(Column &&column) {
        _columns[_next] = std::move(column);
        _next = (_next + 1) % count();
    }
    /// Changes the number of columns. The newest ones are kept and moved to the left. Returns false if the
    /// number is the same.
    bool setCount(size_t count) {
        if (count == this->count())
            return false;
        std::ranges::rotate(_columns, _columns.begin() + std::ptrdiff_t(_next));
        std::erase(_columns, std::nullopt);
        if (_columns.size() >= count)
            _columns.erase(_columns.begin(), _columns.end() - std::ptrdiff_t(count) + 1);
        _next = _columns.size();
        _columns.resize(count);
        return true;
    }
    void clear() {
        std::ranges::fill(_columns, std::nullopt);
        _next = 0;
    }

private:
    std::vector<std::optional<Column>> _columns; ///< nullopt where nothing has been written yet
    size_t _next = 0;
};
