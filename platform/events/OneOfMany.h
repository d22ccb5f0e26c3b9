#pragma once

namespace platform {

/// Marks a worker that runs beside others of its kind. While this object exists, loops of this thread, and of
/// jobs that it starts, use only cores that have no job yet.
class OneOfMany {
public:
    OneOfMany();
    ~OneOfMany();
    OneOfMany(const OneOfMany &) = delete;
    OneOfMany &operator=(const OneOfMany &) = delete;

    static bool isHere(); ///< returns true if this thread is marked

private:
    const bool _before;
};

} // namespace platform
