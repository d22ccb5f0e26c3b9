#pragma once

namespace platform {

/// For workers that do the same side by side: as long as it lives, loops of this thread, and of jobs that it
/// starts, are shared only among cores that have no jobs of their own.
class OneOfMany {
public:
    OneOfMany();
    ~OneOfMany();
    OneOfMany(const OneOfMany &) = delete;
    OneOfMany &operator=(const OneOfMany &) = delete;

    static bool isHere(); ///< on this thread

private:
    const bool _before;
};

} // namespace platform
